/*
 * Turns color images into three interleaved bytes per pixel and sums them up for the cascades.
 * create cuts a region out of an image: it sets the size, fills everything with grey, has resample
 * write the part that exists and then fades the border. convertFrom takes over whole images
 * instead. From the finished bytes, vcf_Picture::prepare builds the integral images and a window
 * whose row length has to match theirs.
 */
#include "patch_detectors/vcf/Image3C.h"

#include <cmath>

#include "foundation/ebs/Limits.h"
#include "images/eim/RGBByteImage.h"
#include "patch_detectors/vcf/Feature.h"
#include "patch_detectors/vlf/Pyramid.h"

namespace {

constexpr int32 kBytes = 3;  // of a pixel

// The pixels of a row or column that make one of the result: the first and the last with their weights in 1/256, those
// between in full.
struct Span {
  int32 first;
  int32 last;
  uint32 firstWeight;
  uint32 lastWeight;
};

// An enlarged pixel lies between the two beside its centre; a reduced one is the mean of what it covers.
std::vector<Span> spans(int32 sourceSizeA, int32 sizeA, double stepA) {
  const int64 step = ebs_toInt64(std::rint(stepA * 65536));  // 16 fractional bits, as all positions
  const auto pixel = [&](int64 position) { return int32(std::clamp<int64>(position >> 16, 0, sourceSizeA - 1)); };
  // The part of a pixel that lies before the position, in 1/256. A position at the very end of the
  // source is clamped to the last pixel and gives 256, so that pixel counts in full.
  const auto covered = [](int64 position, int32 pixelA) {
    return static_cast<uint32>((position - (int64(pixelA) << 16) + 127) >> 8);
  };
  std::vector<Span> spans;
  spans.reserve(sizeA);
  for (int32 i = 0; i < sizeA; ++i) {
    if (stepA <= 1) {
      // Lines up the centres of the pixels. With a step of 0.5, pixel 1 lies at 0.25 and takes 192
      // parts of source pixel 0 and 64 of pixel 1. Pixel 0 lies at -0.25; both its neighbours are
      // clamped to source pixel 0, and the weights still add up to 256.
      const int64 position = i * step + ((step - 65536) >> 1);
      const uint32 weight = ((position & 0xFFFF) + 128) >> 8;
      spans.push_back({pixel(position), pixel(position + 65536), 256 - weight, weight});
    } else {
      // The end of one span is the beginning of the next, so a pixel on the boundary is divided
      // without loss. With a step of 2.5, the first span weighs pixels 0 to 2 with 256, 256 and
      // 128, and the second starts with the other 128 of pixel 2.
      const int64 begin = i * step, end = begin + step;
      const int32 first = pixel(begin), last = pixel(end);
      spans.push_back({first, last, 256 - covered(begin, first), covered(end, last)});
    }
  }
  return spans;
}

}  // namespace

void vcf_Image3C::fields(ebs_Fields& fieldsA) {
  ebs_Object::fields(fieldsA);
  fieldsA.version(100, staticClassId());
  fieldsA("width =  ", widthE);
  fieldsA("height = ", heightE);
  fieldsA("data =   ", dataE);
  fieldsA("color format = ", colorFormatE);
  // The 64-bit product is tested first, so that the 32-bit one behind it cannot overflow.
  if (widthE < 0 || heightE < 0 || int64(widthE) * heightE > INT32_MAX / kBytes ||
      widthE * heightE * kBytes != dataE.size()) {
    fieldsA.error("%i bytes are no image of %i x %i pixels", dataE.size(), widthE, heightE);
  }
}

void vcf_Image3C::free() {
  dataE.clear();
  widthE = heightE = 0;
}

void vcf_Image3C::size(int32 widthA, int32 heightA) {
  if (int64(widthA) * heightA > ebs_MAX_PIXELS) {
    throw ert_Error("vcf_Image3C: an image of %i x %i pixels is too large", widthA, heightA);
  }
  dataE.size(widthA * heightA * kBytes);
  widthE = widthA;
  heightE = heightA;
}

bool vcf_Image3C::convertFrom(const ebs_Object& objectA) {
  if (const auto* const rgb = dynamic_cast<const eim_RGBByteImage*>(&objectA)) {
    size(rgb->width(), rgb->height());
    uint8* target = dataE.data();
    for (const ebs_RGBByte& pixel : *rgb) {
      *target++ = pixel.rE;
      *target++ = pixel.gE;
      *target++ = pixel.bE;
    }
    return true;
  }
  const auto* const colors = dynamic_cast<const eim_SegmLCByteImage*>(&objectA);
  if (!colors) return false;
  // resample reads both planes at the same coordinates, so chrominance has to have the full size.
  if (colors->log2SizeRatio() != 0) {
    throw ert_Error("%s:\neim_SegmLCByteImage::log2SizeRatio != 0",
                    "ebs_Object& vcf_Image3C::operator=( const ebs_Object& objectA )");
  }
  colors->uvRow(0);  // throws when the two planes do not fit each other
  size(colors->width(), colors->height());
  // With step 1 the weights are 256 and 0, and the bytes come out unchanged.
  if (dataE.size() > 0) resample(*colors, colors->rect(), colors->rect(), 1);
  return true;
}

ets_Float3DVec vcf_Image3C::create(const eim_SegmLCByteImage& imageA, int32 levelA, const ets_Int2DVec& cornerA,
                                   const ets_IntRect& regionA, float scaleA, int32 colorFormatA, float softeningA) {
  if (colorFormatA != vcf_YUV0) throw ert_Error("%s:\nunhandled color format", "void vcf_Image3C::create( .... )");
  // A value of its own, not one of vcf_ColorFormat.
  colorFormatE = 3;
  // The shift rounds down for negative points too: at level 1, -5 becomes -3.
  const auto halved = [&](const ets_Int2DVec& pointA) {
    const ets_Int2DVec point = pointA - cornerA;
    return ets_Int2DVec(point.x >> levelA, point.y >> levelA);
  };
  const ets_IntRect region(halved(regionA.vecMin), halved(regionA.vecMax)), part = region & imageA.rect();
  // Pixels of imageA per pixel of the result: a scale of 2.5 at level 1 leaves a step of 1.25.
  const double step = std::ldexp(scaleA, -levelA);
  const auto margin = [step](int32 pixelsA) { return ebs_round(pixelsA / step); };
  // The margins are what the region has beyond the image, in pixels of the result. For a region
  // from -10 to 42 on an image 40 wide, at step 1, left is 10, the inner part reaches from 10 to
  // 50, and the width is 52.
  const int32 left = margin(part.vecMin.x - region.vecMin.x), top = margin(part.vecMin.y - region.vecMin.y);
  const ets_IntRect inner(left, top, left + ebs_toInt32(part.width() / step), top + ebs_toInt32(part.height() / step));
  size(inner.vecMax.x + margin(region.vecMax.x - part.vecMax.x),
       inner.vecMax.y + margin(region.vecMax.y - part.vecMax.y));

  // Grey without color. It has to come before resample, which writes the inner part only.
  dataE.fill(128);
  if (!inner.isEmpty()) resample(imageA, part, inner, step);
  if (softeningA != 0 && inner.width() > 1 && inner.height() > 1) {
    vlf_fadeBorder(dataE.data(), kBytes, widthE, heightE, inner, softeningA);
  }
  // With a margin, the place is counted back from the edge of the image, since the margin was
  // rounded to whole pixels. Otherwise it is the halved corner scaled up again: at level 1, with
  // cornerA at 100, a region from 107 on starts at 100 + 3 * 2 = 106.
  const auto origin = [&](int32 corner, int32 margin, int32 first) {
    return margin > 0 ? corner - margin * scaleA : float(corner + first * (1 << levelA));
  };
  return {origin(cornerA.x, left, region.vecMin.x), origin(cornerA.y, top, region.vecMin.y), scaleA};
}

void vcf_Image3C::resample(const eim_SegmLCByteImage& imageA, const ets_IntRect& partA, const ets_IntRect& innerA,
                           double stepA) {
  const std::vector<Span> columns = spans(partA.width(), innerA.width(), stepA);
  const std::vector<Span> rows = spans(partA.height(), innerA.height(), stepA);
  // The weights add up to 256 * stepA in either direction, or to 256 when enlarging. This factor
  // takes the square of the step out again and brings a byte v to v * 2^48, which fits into 64
  // bits.
  const uint64 norm = ebs_toInteger<uint64>(std::rint(std::ldexp(1, 32) / std::pow(std::max(stepA, 1.0), 2)));
  std::vector<uint32> line(kBytes * partA.width());
  const auto add = [&](int32 rowA, uint32 weightA) {
    const uint8* const y = imageA.yImage().row(partA.vecMin.y + rowA) + partA.vecMin.x;
    const ebs_UVByte* const uv = imageA.uvImage().row(partA.vecMin.y + rowA) + partA.vecMin.x;
    uint32* sum = line.data();
    for (int32 x = 0; x < partA.width(); ++x) {
      *sum++ += weightA * y[x];
      *sum++ += weightA * uv[x].uE;
      *sum++ += weightA * uv[x].vE;
    }
  };
  for (int32 y = 0; y < innerA.height(); ++y) {
    std::fill(line.begin(), line.end(), 0);
    // When first and last are the same row, as at the edges of an enlarged image, both calls add
    // to it and their weights make up the full 256.
    add(rows[y].first, rows[y].firstWeight);
    for (int32 row = rows[y].first + 1; row < rows[y].last; ++row) add(row, 256);
    add(rows[y].last, rows[y].lastWeight);
    uint8* target = dataE.data() + kBytes * ((innerA.vecMin.y + y) * widthE + innerA.vecMin.x);
    for (const Span& span : columns) {
      for (int32 i = 0; i < kBytes; ++i) {
        const auto at = [&](int32 column) { return uint64(line[kBytes * column + i]); };
        uint64 sum = span.firstWeight * at(span.first) + span.lastWeight * at(span.last);
        for (int32 column = span.first + 1; column < span.last; ++column) sum += 256 * at(column);
        *target++ = static_cast<uint8>(std::min<uint64>((sum * norm + (uint64(1) << 47)) >> 48, 255));
      }
    }
  }
}

void vcf_Image3C::buildIntegrals(eim_IntImage& sumsA, eim_IntImage& squareSumsA) const {
  for (eim_IntImage* image : {&sumsA, &squareSumsA}) {
    // One column and one row more than the image. They stay 0, as does the fourth sum of each
    // pixel, so windows at the edge need no special case.
    image->size(vcf_SUMS * (widthE + 1), heightE + 1);
    image->fill(0);
  }
  const uint8* byte = dataE.data();
  for (int32 y = 0; y < heightE; ++y) {
    // Unsigned, because sums may wrap: squares of 255 exceed 32 bits after 66051 pixels.
    // Differences between corners still come out right as long as the true sum of the area fits.
    uint32 sums[kBytes] = {}, squareSums[kBytes] = {};  // of the row
    const int32 *above = sumsA.row(y), *squaresAbove = squareSumsA.row(y);
    int32 *below = sumsA.row(y + 1), *squaresBelow = squareSumsA.row(y + 1);
    for (int32 x = 1; x <= widthE; ++x) {
      for (int32 i = 0; i < kBytes; ++i, ++byte) {
        const int32 at = vcf_SUMS * x + i;
        sums[i] += *byte;
        squareSums[i] += *byte * *byte;
        below[at] = static_cast<int32>(uint32(above[at]) + sums[i]);
        squaresBelow[at] = static_cast<int32>(uint32(squaresAbove[at]) + squareSums[i]);
      }
    }
  }
}

void vcf_PatchSize::fields(ebs_Fields& fieldsA) { vlf_PatchSize::fields(fieldsA, "width =  ", "height = "); }

void vcf_PatchBuf::fields(ebs_Fields& fieldsA) {
  ebs_Object::fields(fieldsA);
  fieldsA.version(100, staticClassId());
  fieldsA("lin = ", linE);
  fieldsA("sqr = ", sqrE);
}

vcf_Patch::vcf_Patch(const vlf_PatchSize& sizeA, const vcf_Image3C& imageA)
    : vlf_Patch(sizeA.widthE, sizeA.heightE, imageA.width(), imageA.height(), vcf_SUMS * (imageA.width() + 1)) {
  sumsPerPixelE = vcf_SUMS;
}

void vcf_Patch::fields(ebs_Fields& fieldsA) {
  ebs_Object::fields(fieldsA);
  fieldsA.version(100, staticClassId());
  placeFields(fieldsA);
}

void vcf_Picture::prepare(const vlf_PatchSize& windowSizeA) {
  // Both steps take the width from imageE: the rows built here are as long as the patch below
  // assumes.
  imageE.buildIntegrals(sumsE, squareSumsE);
  windowE = vcf_Patch(windowSizeA, imageE);
}
