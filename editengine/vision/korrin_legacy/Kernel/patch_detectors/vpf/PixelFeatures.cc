#include "patch_detectors/vpf/PixelFeatures.h"

#include <cmath>

#include "images/eim/FloatImage.h"
#include "mathematics/vop/FFT2D.h"
#include "mathematics/vop/FrqPatch.h"

namespace {

// Calls function( pixel, its number ) for all pixels of a patch.
template <class Function>
void forEachPixel(const vpf_Feature& featureA, const uint8* patchA, int32 imageWidthA, Function functionA) {
  const int32 width = featureA.patchWidth(), height = featureA.patchHeight();
  for (int32 y = 0, i = 0; y < height; ++y, patchA += imageWidthA) {
    for (int32 x = 0; x < width; ++x) functionA(patchA[x], i++);
  }
}

}  // namespace

void vpf_PixelFeature::fields(ebs_Fields& fieldsA) {
  ebs_Object::fields(fieldsA);
  fieldsA.version(100, staticClassId());
  fieldsA("thr arr = ", thrArrE);
  fieldsA("wgt arr = ", wgtArrE);
  sizeFields(fieldsA);
  if (fieldsA.reading()) checkSizes(fieldsA, {{thrArrE.size(), pixels()}, {wgtArrE.size(), pixels()}});
}

float vpf_PixelFeature::activity(const uint8* patchA, int32 imageWidthA, float avgA, float invDevA) const {
  float sum = 0;
  forEachPixel(*this, patchA, imageWidthA,
               [&](uint8 pixel, int32 i) { sum += (pixel - avgA) * invDevA > thrArrE[i] ? wgtArrE[i] : -wgtArrE[i]; });
  return sum;
}

void vpf_NdpFeature::fields(ebs_Fields& fieldsA) {
  ebs_Object::fields(fieldsA);
  fieldsA.version(100, staticClassId());
  fieldsA("h size =       ", hSizeE);
  fieldsA("thr =          ", thrE);
  fieldsA("fac =          ", facE);
  sizeFields(fieldsA);
  fieldsA("wgt arr =      ", wgtArrE);
  if (fieldsA.writing()) return;
  if (pixels() > 0 && hSizeE < 1) fieldsA.error("invalid table size (%i)", hSizeE);
  checkSizes(fieldsA, {{wgtArrE.size(), int64(pixels()) * hSizeE}});
}

float vpf_NdpFeature::activity(const uint8* patchA, int32 imageWidthA, float avgA, float invDevA) const {
  float sum = 0;
  forEachPixel(*this, patchA, imageWidthA, [&](uint8 pixel, int32 i) {
    sum += vpf_answer(wgtArrE.data() + i * hSizeE, hSizeE, ((pixel - avgA) * invDevA - thrE) * facE);
  });
  return sum;
}

void vpf_LogisticFeature::fields(ebs_Fields& fieldsA) {
  ebs_Object::fields(fieldsA);
  fieldsA.version(100, staticClassId());
  fieldsA("data =         ", dataE);
  fieldsA("ffc =          ", ffcE);
  fieldsA("sum =          ", sumE);
  fieldsA("thr =          ", thrE);
  sizeFields(fieldsA);
  fieldsA("post fac =     ", postFacE);
  if (fieldsA.reading()) checkSizes(fieldsA, {{dataE.size(), pixels()}});
}

float vpf_LogisticFeature::activity(const uint8* patchA, int32 imageWidthA, float avgA, float invDevA) const {
  uint32 sum = 0;
  forEachPixel(*this, patchA, imageWidthA, [&](uint8 pixel, int32 i) { sum += dataE[i] * pixel; });
  const float value = static_cast<float>((double(sum) * ffcE - avgA * sumE) * invDevA) - thrE;
  return static_cast<float>(postFacE * std::tanh(0.5 * value));
}

void vpf_TableFeature::tableFields(ebs_Fields& fieldsA) {
  fieldsA("fac arr =      ", facArrE);
  fieldsA("thr arr =      ", thrArrE);
  fieldsA("act arr =      ", actArrE);
}

void vpf_TableFeature::checkTables(ebs_Fields& fieldsA, int64 measurementsA) const {
  if (measurementsA > 0 && tblSizeE < 1) fieldsA.error("invalid table size (%i)", tblSizeE);
  checkSizes(
      fieldsA,
      {{facArrE.size(), measurementsA}, {thrArrE.size(), measurementsA}, {actArrE.size(), measurementsA * tblSizeE}});
}

void vpf_FourierFeature::fields(ebs_Fields& fieldsA) {
  ebs_Object::fields(fieldsA);
  fieldsA.version(100, staticClassId());
  tableFields(fieldsA);
  sizeFields(fieldsA);
  tblSizeField(fieldsA);
  if (fieldsA.reading()) checkTables(fieldsA, pixels() / 2);
}

float vpf_FourierFeature::activity(const uint8* patchA, int32 imageWidthA, float, float) const {
  eim_FloatImage image(patchWidthE, patchHeightE);
  forEachPixel(*this, patchA, imageWidthA, [&](uint8 pixel, int32 i) { image.data()[i] = pixel; });
  vfr_windowPatch(image);
  vfr_normalizePatch(image);
  egc_FFT2D(image, image, false);
  float sum = 0;
  for (int32 i = 0; i < pixels() / 2; ++i) sum += answer(i, image.data()[i]);
  return sum;
}

void vpf_GlpFeature::fields(ebs_Fields& fieldsA) {
  ebs_Object::fields(fieldsA);
  fieldsA.version(100, staticClassId());
  fieldsA("ptc arr =      ", ptcArrE);
  fieldsA("idx arr =      ", idxArrE);
  tableFields(fieldsA);
  fieldsA("width =        ", widthE);
  fieldsA("height =       ", heightE);
  sizeFields(fieldsA);
  tblSizeField(fieldsA);
  if (fieldsA.writing()) return;
  checkTables(fieldsA, idxArrE.size());
  for (const int16 idx : idxArrE) {
    const bool isInside = idx >= 0 && pixels() > 0 && contains({idx % patchWidthE, idx / patchWidthE, widthE, heightE});
    if (!isInside) fieldsA.error("a template lies outside the patch");
  }
  if (idxArrE.size() > 0) checkSizes(fieldsA, {{ptcArrE.size(), int64(idxArrE.size()) * widthE * heightE}});
}

float vpf_GlpFeature::activity(const uint8* patchA, int32 imageWidthA, float, float) const {
  const int64 count = int64(widthE) * heightE;
  const uint8* pattern = ptcArrE.data();
  float sum = 0;
  for (int32 i = 0; i < idxArrE.size(); ++i) {
    const uint8* row = patchA + idxArrE[i] / patchWidthE * imageWidthA + idxArrE[i] % patchWidthE;
    int64 sumP = 0, sumT = 0, sumPP = 0, sumTT = 0, sumPT = 0;
    for (int32 y = 0; y < heightE; ++y, row += imageWidthA, pattern += widthE) {
      for (int32 x = 0; x < widthE; ++x) {
        sumP += row[x];
        sumT += pattern[x];
        sumPP += row[x] * row[x];
        sumTT += pattern[x] * pattern[x];
        sumPT += row[x] * pattern[x];
      }
    }
    const float deviations =
        std::sqrt(static_cast<float>(count * sumPP - sumP * sumP) * static_cast<float>(count * sumTT - sumT * sumT));
    const float covariance = static_cast<float>(count * sumPT - sumP * sumT);
    sum += answer(i, deviations > 0 ? covariance / deviations : 0);
  }
  return sum;
}
