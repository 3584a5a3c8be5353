#include "cues/enn/Library.h"

#include "foundation/ebs/ObjectTest.h"

TEST(enn_Library, CreatesObjectsThatSurviveStreams) {
  enn_initLib();
  ebs_testLibrary("enn");
}
