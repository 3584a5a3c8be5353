#include "patch_detectors/vlf/CompactRectFeature.h"

#include <fstream>

#include "foundation/ebs/ObjectTest.h"
#include "patch_detectors/vlf/Library.h"
#include "patch_detectors/vlf/Picture.h"
#include "patch_detectors/vlf/Pyramid.h"
#include "patch_detectors/vlf/test_model/Photos.h"

namespace {

// A published cascade, evaluated as its authors define it, in double precision.
class PublishedCascade {
 public:
  explicit PublishedCascade(const char* nameA) {
    std::ifstream file(std::string(FACE_TEST_DATA "/cascades/") + nameA + ".numbers");
    size_t count = 0;
    file >> count;
    stagesE.resize(count);
    for (Stage& stage : stagesE) {
      file >> stage.threshold >> count;
      stage.stumps.resize(count);
      for (Stump& stump : stage.stumps) {
        file >> stump.threshold >> stump.below >> stump.above >> count;
        stump.rects.resize(count);
        for (Rect& rect : stump.rects) file >> rect.x >> rect.y >> rect.width >> rect.height >> rect.weight;
      }
    }
    EXPECT_TRUE(file);
  }

  int32 stages() const { return stagesE.size(); }

  // How many stages a window of 20 x 20 pixels passes.
  int32 passedStages(const vlf_Patch& windowA) const {
    const double mean = sum(windowA, windowA.sumPtrE, 0, 0, 20, 20) / 400;
    const double variance = sum(windowA, windowA.squareSumPtrE, 0, 0, 20, 20) / 400 - mean * mean;
    if (variance < 25) return 0;
    const double unit = std::sqrt(variance) * 18 * 18;
    for (int32 stage = 0; stage < stages(); ++stage) {
      double answer = 0;
      for (const Stump& stump : stagesE[stage].stumps) {
        double value = 0;
        for (const Rect& rect : stump.rects) {
          value += rect.weight * sum(windowA, windowA.sumPtrE, rect.x, rect.y, rect.width, rect.height);
        }
        answer += value < stump.threshold * unit ? stump.below : stump.above;
      }
      if (answer < stagesE[stage].threshold) return stage;
    }
    return stages();
  }

 private:
  struct Rect {
    double x, y, width, height, weight;
  };
  struct Stump {
    double threshold, below, above;
    std::vector<Rect> rects;
  };
  struct Stage {
    double threshold;
    std::vector<Stump> stumps;
  };

  static double sum(const vlf_Patch& windowA, const int32* sumsA, int32 xA, int32 yA, int32 widthA, int32 heightA) {
    return vlf_rectSum(sumsA + xA + yA * windowA.intWidthE, widthA, heightA, windowA.intWidthE);
  }

  std::vector<Stage> stagesE;
};

}  // namespace

TEST(vlf_CompactRectFeature, StopsAtTheStagesOfThePublishedCascade) {
  vlf_initLib();
  vlf_CompactRectFeature feature;
  feature.readFile(FACE_TEST_DATA "/cascades/frontalface_alt.txt");
  const PublishedCascade published("frontalface_alt");
  ASSERT_EQ(feature.stages(), published.stages());

  const eim_RGBByteImage photo = vlf_testPhoto("astronaut");
  vlf_Pyramid pyramid(eim_ByteImage(photo), photo.rect());
  int32 windows = 0, same = 0, accepted = 0, acceptedByBoth = 0, expected = 0;
  for (float scale = 3; scale < 512 / 21; scale *= 1.1f) {
    vlf_Picture picture;
    pyramid.reduce(scale, picture.pixelsE);
    picture.prepare({20, 20});
    for (int32 y = 0; y + 20 <= picture.pixelsE.height(); ++y) {
      for (int32 x = 0; x + 20 <= picture.pixelsE.width(); ++x) {
        const vlf_Patch& window = picture.window(x, y);
        vlf_Opinion opinion;
        const bool accepts = feature.evaluate(window, opinion) == vlf_Opinion::PASSED;
        const int32 stages = published.passedStages(window);
        ++windows;
        same += int32(opinion.stageE) == stages;
        accepted += accepts;
        expected += stages == published.stages();
        acceptedByBoth += accepts && stages == published.stages();
      }
    }
  }
  EXPECT_GT(windows, 100'000);
  EXPECT_GE(same, 0.98 * windows);
  EXPECT_GT(expected, 30);
  EXPECT_EQ(acceptedByBoth, expected);
  EXPECT_LE(accepted, 1.2 * expected);
}
