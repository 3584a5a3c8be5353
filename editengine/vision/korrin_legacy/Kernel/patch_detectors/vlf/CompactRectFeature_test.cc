#include "patch_detectors/vlf/CompactRectFeature.h"

#include "foundation/ebs/ObjectTest.h"
#include "patch_detectors/vlf/Library.h"
#include "patch_detectors/vlf/test_model/PublishedCascade.h"

TEST(vlf_CompactRectFeature, StopsAtTheStagesOfThePublishedCascade) {
  vlf_initLib();
  vlf_CompactRectFeature feature;
  feature.readFile(FACE_TEST_DATA "/cascades/frontalface_alt.txt");
  const vlf_PublishedCascade published("frontalface_alt");
  ASSERT_EQ(feature.stages(), published.stages());

  int32 windows = 0, same = 0, accepted = 0, acceptedByBoth = 0, expected = 0;
  vlf_scanPortrait([&](const vlf_Patch& window, float) {
    vlf_Opinion opinion;
    const bool accepts = feature.evaluate(window, opinion) == vlf_Opinion::PASSED;
    const int32 stages = published.passedStages(window);
    ++windows;
    same += int32(opinion.stageE) == stages;
    accepted += accepts;
    expected += stages == published.stages();
    acceptedByBoth += accepts && stages == published.stages();
  });
  EXPECT_GT(windows, 100'000);
  EXPECT_GE(same, 0.98 * windows);
  EXPECT_GT(expected, 30);
  EXPECT_EQ(acceptedByBoth, expected);
  EXPECT_LE(accepted, 1.2 * expected);
}
