#include "tracking/vde/ImageTrafo.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "foundation/ebs/Fields.h"
#include "images/eim/ByteImage.h"
#include "images/eim/RGBByteImage.h"

namespace {

// Shrinks a part of an image whose pixels are Channels bytes each. A row of the output is made from the sums of a band
// of input rows.
template <int32 Channels, class Image>
void downscale(const Image& inImageA, const ets_IntRect& partA, int32 factorA, Image& outImageA) {
  const int32 width = partA.width() / factorA, height = partA.height() / factorA;
  const int64 rowBytes = int64(width) * Channels;
  const float scale = 1 / (float(factorA) * float(factorA));
  std::vector<int64> sums(rowBytes);
  outImageA.size(width, height);
  for (int32 y = 0; y < height && width > 0; ++y) {
    uint8* const out = reinterpret_cast<uint8*>(outImageA.row(y));
    std::fill(sums.begin(), sums.end(), 0);
    for (int32 i = 0; i < factorA; ++i) {
      const uint8* in = reinterpret_cast<const uint8*>(inImageA.row(partA.vecMin.y + y * factorA + i) + partA.vecMin.x);
      for (int64 x = 0; x < rowBytes; x += Channels) {
        for (int32 j = 0; j < factorA; ++j, in += Channels) {
          for (int32 channel = 0; channel < Channels; ++channel) sums[x + channel] += in[channel];
        }
      }
    }
    // Halving rounds up, other factors to even.
    std::transform(sums.begin(), sums.end(), out, [=](int64 sum) {
      return static_cast<uint8>(factorA == 2 ? (sum + 2) >> 2 : std::lrint(float(sum) * scale));
    });
  }
}

}  // namespace

void vde_ImageTrafo::process(const eim_Image&, const egp_SpatialGraph&, eim_Image&) const {
  throw ert_Error("%s:\nfunction is not implemented in %s",
                  "void vde_ImageTrafo::process( const eim_Image& inImageA, const egp_SpatialGraph& inGraphA, "
                  "eim_Image& outImageA ) const",
                  classId().name());
}

void vde_ImageTrafo::process(const eim_Image&, const egp_SpatialGraph&, eim_Image&, egp_SpatialGraph&) const {
  throw ert_Error("%s:\nfunction is not implemented in %s",
                  "void vde_ImageTrafo::process( const eim_Image& inImageA, const egp_SpatialGraph& inGraphA, "
                  "eim_Image& outImageA, egp_SpatialGraph& outGraphA ) const",
                  classId().name());
}

void vde_DownscaleImageTrafo::fields(ebs_Fields& fieldsA) {
  ebs_Object::fields(fieldsA);
  fieldsA.version(100, staticClassId());
  fieldsA.block([&] {
    fieldsA("region = ", regionE);
    fieldsA("factor = ", factorE);
  });
}

bool vde_DownscaleImageTrafo::supports(const ebs_ClassId& inClassA, const ebs_ClassId& outClassA) const {
  return inClassA == outClassA &&
         (inClassA == eim_ByteImage::staticClassId() || inClassA == eim_RGBByteImage::staticClassId());
}

void vde_DownscaleImageTrafo::process(const eim_Image& inImageA, const egp_SpatialGraph& inGraphA,
                                      eim_Image& outImageA) const {
  egp_SpatialGraph outGraph;
  process(inImageA, inGraphA, outImageA, outGraph);
}

void vde_DownscaleImageTrafo::process(const eim_Image& inImageA, const egp_SpatialGraph& inGraphA, eim_Image& outImageA,
                                      egp_SpatialGraph& outGraphA) const {
  constexpr char kSignature[] =
      "void vde_DownscaleImageTrafo::process( const eim_Image& inImageA, const egp_SpatialGraph& inGraphA, eim_Image& "
      "outImageA, egp_SpatialGraph& outGraphA ) const";
  if (factorE < 1) throw ert_Error("%s:\nfactorE (%i) must be larger 0", kSignature, factorE);
  ets_IntRect part = inImageA.rect();
  if (regionE.area() > 0) part = part & regionE;
  const auto* const inGray = dynamic_cast<const eim_ByteImage*>(&inImageA);
  const auto* const inColor = dynamic_cast<const eim_RGBByteImage*>(&inImageA);
  auto* const outGray = dynamic_cast<eim_ByteImage*>(&outImageA);
  auto* const outColor = dynamic_cast<eim_RGBByteImage*>(&outImageA);
  if (inGray && outGray) {
    downscale<1>(*inGray, part, factorE, *outGray);
  } else if (inColor && outColor) {
    static_assert(sizeof(ebs_RGBByte) == 3);
    downscale<3>(*inColor, part, factorE, *outColor);
  } else {
    throw ert_Error("%s:\ncannot handle image formats (%s) --> (%s)", kSignature, inImageA.classId().name(),
                    outImageA.classId().name());
  }
  outGraphA = inGraphA;
  outGraphA.translate(ets_Float2DVec(-part.vecMin.x, -part.vecMin.y));
  outGraphA.scale(1.0f / factorE, {});
}
