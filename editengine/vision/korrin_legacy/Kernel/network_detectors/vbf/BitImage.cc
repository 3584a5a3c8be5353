#include "network_detectors/vbf/BitImage.h"

#include <vector>

#include "foundation/ebs/Bits.h"
#include "patch_detectors/vlf/Patch.h"

namespace {

// Rows of an integral image, of which only the last few are kept.
class SumRows {
 public:
  // For squares of the given radius, which may stand out of the image by that much.
  SumRows(const eim_ByteImage& imageA, int32 radiusA)
      : imageE(imageA), radiusE(radiusA), pixelsE(imageA.width() + 2 * radiusA), sumsE(size() + 1, 2 * radiusA + 2) {
    std::fill_n(row(0), size() + 1, 0);
  }

  // Element x is the sum of the pixels above row yA and left of column x, both counted from the outermost corner.
  int32* row(int32 yA) { return sumsE.row(yA % sumsE.height()); }
  void append() {
    const int32 y = rowsE++ - radiusE;
    const bool isInside = y >= 0 && y < imageE.height();
    std::fill(pixelsE.begin(), pixelsE.end(), 0);
    if (isInside) std::copy_n(imageE.row(y), imageE.width(), pixelsE.begin() + radiusE);
    vlf_integralRow(pixelsE.data(), size(), row(rowsE - 1), row(rowsE));
  }
  int32 rows() const { return rowsE; }

 private:
  int32 size() const { return static_cast<int32>(pixelsE.size()); }

  const eim_ByteImage& imageE;
  const int32 radiusE;
  int32 rowsE = 0;
  std::vector<uint8> pixelsE;
  eim_IntImage sumsE;
};

// The sums over squares beside each other, given the rows of sums above and below them.
struct Squares {
  uint32 sum(int32 xA) const {
    return uint32(belowE[xA + sideE]) - uint32(belowE[xA]) - uint32(aboveE[xA + sideE]) + uint32(aboveE[xA]);
  }

  const int32* aboveE;
  const int32* belowE;
  int32 sideE;
};

}  // namespace

void vbf_BitImage::create(const eim_ByteImage& imageA, const vbf_BitParam& bitParamA, int32 borderWidthA,
                          int32 borderHeightA) {
  heightE = imageA.height() + 2 * borderHeightA;
  bandsE.size(imageA.width() + 2 * borderWidthA, ebs_wordCount(heightE));
  bandsE.fill(0);
  const int32 outer = bitParamA.outerRadiusE, margin = outer - bitParamA.innerRadiusE;
  const int32 outerSide = 2 * outer + 1, innerSide = 2 * bitParamA.innerRadiusE + 1;
  const uint64 outerArea = uint64(outerSide) * outerSide, innerArea = uint64(innerSide) * innerSide;
  SumRows sums(imageA, outer);
  for (int32 y = 0; y < imageA.height(); ++y) {
    while (sums.rows() < y + outerSide) sums.append();
    const Squares outerSquares{sums.row(y), sums.row(y + outerSide), outerSide};
    const Squares innerSquares{sums.row(y + margin) + margin, sums.row(y + margin + innerSide) + margin, innerSide};
    const int32 row = y + borderHeightA;
    uint32* const words = bandsE.row(row / 32) + borderWidthA;
    for (int32 x = 0; x < imageA.width(); ++x) {
      const bool isBright = outerArea * innerSquares.sum(x) > innerArea * outerSquares.sum(x);
      words[x] |= uint32(isBright) << row % 32;
    }
  }
}

void vbf_BitImage::window(int32 yA, int32 x1A, int32 x2A, uint32* wordsA) const {
  const int32 band = yA / 32, shift = yA % 32;
  const uint32* const upper = bandsE.row(band) + x1A;
  const int32 columns = x2A - x1A;
  for (int32 i = 0; i < columns; ++i) wordsA[i] = upper[i] >> shift;
  if (shift == 0 || band + 1 == bandsE.height()) return;
  const uint32* const lower = upper + bandsE.width();
  for (int32 i = 0; i < columns; ++i) wordsA[i] |= lower[i] << (32 - shift);
}

namespace {

// The filter along a line of pixels that are stepA apart.
uint8 sharpened(const uint8* pixelA, int32 stepA) {
  const int32 sum = 2 * (pixelA[-stepA] + pixelA[stepA] + 3 * pixelA[0]) - pixelA[-2 * stepA] - pixelA[2 * stepA];
  return std::min(std::max(sum, 0) / 8, 255);
}

}  // namespace

void vbf_preFilter(const eim_ByteImage& imageA, eim_ByteImage& resultA) {
  const int32 width = imageA.width(), height = imageA.height();
  resultA = imageA;
  if (width < 5 || height < 5) return;
  eim_ByteImage across(width, height);
  // The first and last two pixels of a line repeat their neighbour.
  for (int32 y = 0; y < height; ++y) {
    for (int32 x = 0; x < width; ++x) across.row(y)[x] = sharpened(imageA.row(y) + std::clamp(x, 2, width - 3), 1);
  }
  for (int32 y = 0; y < height; ++y) {
    const uint8* const row = across.row(std::clamp(y, 2, height - 3));
    for (int32 x = 0; x < width; ++x) resultA.row(y)[x] = sharpened(row + x, width);
  }
}
