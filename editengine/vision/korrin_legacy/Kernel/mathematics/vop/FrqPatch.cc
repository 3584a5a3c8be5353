#include "mathematics/vop/FrqPatch.h"

#include "mathematics/vop/FFT2D.h"

namespace {

double mean(const eim_FloatImage& patchA) {
  double sum = 0;
  for (const float pixel : patchA) sum += pixel;
  return sum / patchA.size();
}

}  // namespace

void vfr_windowPatch(eim_FloatImage& patchA) {
  const int32 centerX = patchA.width() / 2, centerY = patchA.height() / 2;
  const int32 radius = centerX - patchA.width() / 8;
  const double steepness = 8.0 / centerX;
  const double mean = ::mean(patchA);
  for (int32 y = 0; y < patchA.height(); ++y) {
    float* const row = patchA.row(y);
    for (int32 x = 0; x < patchA.width(); ++x) {
      const double distance = std::hypot(centerX - x, centerY - y);
      const double weight = 1 / (1 + std::exp((distance - radius) * steepness));
      row[x] = static_cast<float>(weight * row[x] + (1 - weight) * mean);
    }
  }
}

void vfr_normalizePatch(eim_FloatImage& patchA) {
  const double mean = ::mean(patchA);
  double squareSum = 0;
  for (const float pixel : patchA) squareSum += std::pow(pixel - mean, 2);
  const double deviation = std::sqrt(squareSum / patchA.size());
  for (float& pixel : patchA) pixel = deviation > 0 ? static_cast<float>((pixel - mean) / deviation) : 0;
}

eim_FloatImage vfr_patchSpectrum(const eim_Image& patchA) {
  eim_FloatImage patch(patchA);
  vfr_windowPatch(patch);
  vfr_normalizePatch(patch);
  egc_FFT2D(patch, patch, false);
  return patch;
}
