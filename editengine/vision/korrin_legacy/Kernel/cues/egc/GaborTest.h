#pragma once

#include <array>
#include <numbers>
#include <vector>

#include "cues/egc/Jets.h"
#include "images/eim/ByteImage.h"

// What the tests of Gabor jets share.

inline egc_GaborParam egc_testParam(double precisionA = 4) {
  egc_GaborParam param;
  param.init(4, 8, std::numbers::pi / 2, std::numbers::sqrt2 / 2, 2 * std::numbers::pi, precisionA);
  return param;
}

// Waves in all directions, the weaker, the finer, as in photographs. They fit the image, which so repeats without a
// seam. Its content can be moved.
inline eim_ByteImage egc_testTexture(int32 widthA, float xA = 0, float yA = 0) {
  const double unit = 2 * std::numbers::pi / widthA;
  std::vector<double> sums(widthA * widthA);
  uint32 seed = 1;
  for (int32 wave = 0; wave < 40; ++wave) {
    const auto frequency = [&] { return int32((seed = ebs_randomInt(seed)) >> 8) % (widthA / 2) - widthA / 4; };
    const int32 fx = frequency(), fy = frequency();
    const double amplitude = 22 / (1 + std::hypot(fx, fy) * 8 / widthA);
    // cos( a + b ) = cos a cos b - sin a sin b
    std::vector<std::array<double, 2>> columns(widthA);
    for (int32 x = 0; x < widthA; ++x) {
      const double angle = unit * fx * (x - xA) + wave;
      columns[x] = {std::cos(angle), std::sin(angle)};
    }
    for (int32 y = 0; y < widthA; ++y) {
      const double angle = unit * fy * (y - yA), cosine = amplitude * std::cos(angle),
                   sine = amplitude * std::sin(angle);
      for (int32 x = 0; x < widthA; ++x) sums[y * widthA + x] += cosine * columns[x][0] - sine * columns[x][1];
    }
  }
  eim_ByteImage image(widthA, widthA);
  std::transform(sums.begin(), sums.end(), image.begin(),
                 [](double sum) { return ebs_clampToByte(ebs_toInt32(128.5 + sum)); });
  return image;
}

// How alike two jets are, phases included: 1 for equal jets of unit length.
inline double egc_agreement(const egc_APhCue& aA, const egc_APhCue& bA) {
  double sum = 0;
  for (int32 i = 0; i < aA.valuesE.size(); ++i) {
    const int16 turn = aA.valuesE[i].phaseE.units() - bA.valuesE[i].phaseE.units();
    sum += aA.valuesE[i].absE * bA.valuesE[i].absE * std::cos(turn * std::numbers::pi / 32768);
  }
  return sum;
}
