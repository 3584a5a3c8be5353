#include "cues/est/Library.h"

#include "foundation/ebs/ObjectTest.h"

TEST(est_Library, CreatesObjectsThatSurviveStreams) {
  est_initLib();
  ebs_testLibrary("est");
}
