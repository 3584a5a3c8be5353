#include "images/eim/HistEqualization.h"

#include <array>
#include <numeric>

namespace {

// How often each gray occurs.
using Histogram = std::array<int64, 256>;

const eim_ByteImage& byteImage(const eim_Image& imageA, const char* signatureA) {
  const auto* const bytes = dynamic_cast<const eim_ByteImage*>(&imageA);
  if (!bytes) {
    throw ert_Error("%s: image type \"%s\" not supported", signatureA, eim_string(imageA.imageType()).c_str());
  }
  return *bytes;
}

eim_Image& spread(const eim_ByteImage& srcA, const Histogram& histogramA, eim_Image& dstA) {
  Histogram upTo;
  std::partial_sum(histogramA.begin(), histogramA.end(), upTo.begin());
  eim_ByteImage& target = dynamic_cast<eim_ByteImage&>(dstA);
  if (upTo[255] == 0) {
    target.copy(srcA);
    return dstA;
  }
  std::array<uint8, 256> grays;
  for (int32 i = 0; i < 256; ++i) grays[i] = static_cast<uint8>(upTo[i] * 255 / upTo[255]);
  target.size(srcA.width(), srcA.height());
  std::transform(srcA.begin(), srcA.end(), target.begin(), [&](uint8 gray) { return grays[gray]; });
  return dstA;
}

ets_IntRect clipped(const ets_IntRect& rectA, const eim_Image& imageA) {
  return rectA & ets_IntRect(0, 0, imageA.width() - 1, imageA.height() - 1);
}

}  // namespace

bool eim_HistEqualization::supports(const ebs_ClassId& srcA, const ebs_ClassId& dstA) const {
  return srcA.isKindOf(eim_ByteImage::staticClassId()) && dstA.isKindOf(eim_ByteImage::staticClassId());
}

eim_Image& eim_HistEqualization::transform(const eim_Image& srcA, eim_Image& dstA) const {
  constexpr char kSignature[] = "eim_HistEqualization::equalize( const eim_Image&, eim_Image& )";
  const eim_ByteImage& source = byteImage(srcA, kSignature);
  byteImage(dstA, kSignature);
  Histogram histogram{};
  for (const uint8 gray : source) ++histogram[gray];
  return spread(source, histogram, dstA);
}

void eim_HistEqualization::equalize(const eim_Image& srcA, const ets_IntRect& rectA, eim_Image& dstA) const {
  constexpr char kSignature[] = "eim_HistEqualization::equalize( const eim_Image&, const ets_IntRect&, eim_Image& )";
  const eim_ByteImage& source = byteImage(srcA, kSignature);
  byteImage(dstA, kSignature);
  const ets_IntRect rect = clipped(rectA, source);
  Histogram histogram{};
  for (int32 y = rect.vecMin.y; y < rect.vecMax.y; ++y) {
    for (int32 x = rect.vecMin.x; x < rect.vecMax.x; ++x) ++histogram[source.row(y)[x]];
  }
  spread(source, histogram, dstA);
}

void eim_HistEqualization::equalize(const eim_Image& srcA, const ets_FloatPolygon& polygonA, eim_Image& dstA) const {
  constexpr char kSignature[] =
      "eim_HistEqualization::equalize( const eim_Image&, const ets_FloatPolygon&, eim_Image& )";
  const eim_ByteImage& source = byteImage(srcA, kSignature);
  byteImage(dstA, kSignature);
  Histogram histogram{};
  if (polygonA.area() != 0) {
    const ets_IntRect rect = clipped(ets_IntRect(polygonA.boundingRect()), source);
    for (int32 y = rect.vecMin.y; y < rect.vecMax.y; ++y) {
      for (int32 x = rect.vecMin.x; x < rect.vecMax.x; ++x) {
        if (polygonA.inside(x, y)) ++histogram[source.row(y)[x]];
      }
    }
  }
  spread(source, histogram, dstA);
}

void eim_HistEqualization::fields(ebs_Fields& fieldsA) {
  ebs_Object::fields(fieldsA);
  fieldsA.version(100, staticClassId());
}
