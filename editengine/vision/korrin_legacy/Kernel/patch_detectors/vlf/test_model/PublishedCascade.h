/*
 * Gives tests a plain reference for the cascade, and a way to run code on every window of a
 * photograph. The constructor reads stages, stumps and rectangles from a text file, and
 * passedStages() evaluates them on a window's prepared sums. The scan reduces the portrait scale
 * by scale and prepares each picture before handing out its windows.
 */
#pragma once

#include <gtest/gtest.h>

#include <cmath>
#include <fstream>
#include <string>
#include <vector>

#include "patch_detectors/vlf/Picture.h"
#include "patch_detectors/vlf/Pyramid.h"
#include "patch_detectors/vlf/test_model/Photos.h"

// A published cascade, evaluated as its authors define it, in double precision.
class vlf_PublishedCascade {
 public:
  explicit vlf_PublishedCascade(const char* nameA) {
    std::ifstream file(std::string(FACE_TEST_DATA "/cascades/") + nameA + ".numbers");
    size_t count = 0;
    file >> count;
    stagesE.resize(count);
    for (Stage& stage : stagesE) {
      // count is reused at each level: it holds the number of stumps here and the number of
      // rectangles further in, read just before the resize that needs it.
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
    // Nearly flat windows, with a standard deviation below 5, pass no stage.
    if (variance < 25) return 0;
    // Thresholds are relative to the window's contrast: with a standard deviation of 10 a stump's
    // threshold is multiplied by 10 * 324 = 3240.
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
      // The index of the failed stage equals the number of stages passed before it; failing the
      // first gives 0.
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

// Calls function( window, scale ) for every window of 20 x 20 pixels on the portrait, reduced by growing scales.
template <class Function>
void vlf_scanPortrait(Function functionA) {
  const eim_RGBByteImage photo = vlf_testPhoto("astronaut");
  vlf_Pyramid pyramid(eim_ByteImage(photo), photo.rect());
  vlf_Picture picture;
  // The division is one of whole numbers and gives 24, so the scales run from 3 in steps of a
  // tenth to just above 22.
  for (float scale = 3; scale < 512 / 21; scale *= 1.1f) {
    pyramid.reduce(scale, picture.pixelsE);
    picture.prepare({20, 20});
    for (int32 y = 0; y + 20 <= picture.pixelsE.height(); ++y) {
      for (int32 x = 0; x + 20 <= picture.pixelsE.width(); ++x) functionA(picture.window(x, y), scale);
    }
  }
}
