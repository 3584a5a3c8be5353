#include "patch_detectors/vlf/Library.h"

#include "foundation/ebs/ObjectTest.h"

TEST(vlf_Library, CreatesObjectsThatSurviveStreams) {
  vlf_initLib();
  ebs_testLibrary("vlf");
}
