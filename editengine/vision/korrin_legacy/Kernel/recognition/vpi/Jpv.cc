#include "recognition/vpi/Jpv.h"

#include <vector>

#include "recognition/vpi/Coders.h"

namespace {

// Beside the frequencies u (across) and v (down) stands 8u + v.
constexpr int32 kZigZag[64] = {0,  1,  8,  16, 9,  2,  3,  10, 17, 24, 32, 25, 18, 11, 4,  5,  12, 19, 26, 33, 40, 48,
                               41, 34, 27, 20, 13, 6,  7,  14, 21, 28, 35, 42, 49, 56, 57, 50, 43, 36, 29, 22, 15, 23,
                               30, 37, 44, 51, 58, 59, 52, 45, 38, 31, 39, 46, 53, 60, 61, 54, 47, 55, 62, 63};
constexpr int32 kBias = 0x8080;
constexpr int32 kMaxFrequency = 1 << 16;  // none of a picture comes near; beyond it lies damage
constexpr int32 kMaxSide = 1 << 16;
constexpr int32 kMaxDownExp = 16;

using Block = int32[64];

int32 rounded(int32 valueA) { return (valueA + 128) >> 8; }

void forward8(const int32* x, int32* outA, int32 strideA) {
  const int32 a = x[0] + x[7], b = x[1] + x[6], c = x[2] + x[5], d = x[3] + x[4];
  const int32 e = x[0] - x[7], f = x[1] - x[6], g = x[2] - x[5], h = x[3] - x[4];
  outA[0] = a + d + b + c;
  outA[4 * strideA] = rounded(181 * ((a + d) - (b + c)));
  outA[2 * strideA] = rounded(236 * (a - d) + 98 * (b - c));
  outA[6 * strideA] = rounded(98 * (a - d) - 236 * (b - c));
  outA[1 * strideA] = rounded(251 * e + 213 * f + 142 * g + 50 * h);
  outA[3 * strideA] = rounded(213 * e - 50 * f - 251 * g - 142 * h);
  outA[5 * strideA] = rounded(142 * e - 251 * f + 50 * g + 213 * h);
  outA[7 * strideA] = rounded(50 * e - 142 * f + 213 * g - 251 * h);
}

void inverse8(const int32* y, int32* outA, int32 strideA) {
  const int32 e0 = 32 * y[0] + 45 * y[4], e1 = 32 * y[0] - 45 * y[4];
  const int32 t0 = 59 * y[2] + 24 * y[6], t1 = 24 * y[2] - 59 * y[6];
  const int32 even[4] = {e0 + t0, e1 + t1, e1 - t1, e0 - t0};
  const int32 odd[4] = {
      62 * y[1] + 53 * y[3] + 35 * y[5] + 12 * y[7],
      53 * y[1] - 12 * y[3] - 62 * y[5] - 35 * y[7],
      35 * y[1] - 62 * y[3] + 12 * y[5] + 53 * y[7],
      12 * y[1] - 35 * y[3] + 53 * y[5] - 62 * y[7],
  };
  for (int32 i = 0; i < 4; ++i) {
    outA[i * strideA] = rounded(even[i] + odd[i]);
    outA[(7 - i) * strideA] = rounded(even[i] - odd[i]);
  }
}

// The rows, which then stand as columns, and their rows.
template <void transform8(const int32*, int32*, int32)>
void transform(Block& blockA) {
  Block turned;
  for (int32 i = 0; i < 8; ++i) transform8(blockA + 8 * i, turned + i, 8);
  for (int32 i = 0; i < 8; ++i) transform8(turned + 8 * i, blockA + 8 * i, 1);
}

// Goes through the blocks of a picture, and tells for each what both sides of the codec must know.
class Blocks {
 public:
  Blocks(const vpi_JpvParam& paramA, int32 widthA, int32 heightA)
      : downExpE(std::clamp(paramA.outDownExpE, 0, kMaxDownExp)),
        widthE(widthA),
        heightE(heightA),
        ellipseE(paramA.radiusE, widthA, heightA) {
    paramA.stepTable(stepsE);
  }

  // For each block, row by row, codeA( x, y, shift, prediction ) returns the mean that later blocks are predicted from.
  template <class Code>
  void forEach(Code codeA) {
    if (widthE == 0 || heightE == 0) return;
    std::vector<int32> above((widthE + 7) / 8);
    for (int32 y = 0; y < heightE; y += 8) {
      int32 left = 0;
      for (int32 x = 0; x < widthE; x += 8) {
        int32& column = above[x / 8];
        left = column = codeA(x, y, shiftAt(x, y), (column + left + 1) >> 1);
      }
    }
  }

  int32 step(int32 frequencyA) const { return stepsE[frequencyA]; }

 private:
  // By which power of two the steps of a block are larger: those outside the ellipse.
  int32 shiftAt(int32 xA, int32 yA) const {
    const int64 dx = 2 * int64(xA) + 8 - widthE, dy = 2 * int64(yA) + 8 - heightE;
    return dx * dx <= ellipseE.edge2(dy) ? 0 : downExpE;
  }

  int32 stepsE[64];
  int32 downExpE, widthE, heightE;
  vpi_Ellipse ellipseE;
};

void appendBlock(ebs_ByteArr& outA, const Block& valuesA) {
  int32 highs = 64, lows = 64;
  while (highs > 0 && valuesA[highs - 1] >> 8 == 0x80) --highs;
  while (lows > 0 && (valuesA[lows - 1] & 0xFF) == 0x80) --lows;
  outA.append(uint8(128 + highs));
  outA.append(uint8(128 - lows));
  for (int32 i = highs - 1; i >= 0; --i) outA.append(uint8(valuesA[i] >> 8));
  for (int32 i = lows - 1; i >= 0; --i) outA.append(uint8(valuesA[i]));
}

void encodeBlocks(const vpi_JpvParam& paramA, const eim_ByteImage& imageA, ebs_ByteArr& outA) {
  const int32 width = imageA.width(), height = imageA.height();
  if (std::max(width, height) > kMaxSide) throw ert_Error("vpi_Jpv: a picture of %i x %i is too large", width, height);
  vpi_appendNumber(outA, width);
  vpi_appendNumber(outA, height);
  Blocks blocks(paramA, width, height);
  int32 reciprocals[64];
  for (int32 i = 0; i < 64; ++i) reciprocals[i] = 65536 / blocks.step(i);
  blocks.forEach([&](int32 x, int32 y, int32 shift, int32 prediction) {
    // Beyond the picture its last pixels repeat.
    Block block;
    for (int32 i = 0; i < 64; ++i) {
      block[i] = imageA.row(std::min(y + i / 8, height - 1))[std::min(x + i % 8, width - 1)] - 128;
    }
    transform<forward8>(block);
    const int32 mean = block[0];
    block[0] -= prediction;
    Block values;
    for (int32 k = 0; k < 64; ++k) {
      const int32 frequency = kZigZag[k], down = k > 0 ? shift : 0;
      const int32 reciprocal = (reciprocals[frequency] + (1 << down >> 1)) >> down;
      values[k] = int32((int64(reciprocal) * block[frequency] + 32768) >> 16) + kBias;
    }
    appendBlock(outA, values);
    return mean;
  });
}

[[noreturn]] void refuseData() { throw ert_Error("vpi_Jpv: the data are no coded picture"); }

// What is left of the data.
struct Reader {
  uint32 number() {
    need(4);
    const uint32 value = vpi_numberAt(dataE);
    skip(4);
    return value;
  }
  void need(int64 countA) const {
    if (countA < 0 || countA > sizeE) refuseData();
  }
  void skip(int32 countA) {
    dataE += countA;
    sizeE -= countA;
  }
  void block(Block& valuesA) {
    need(2);
    const int32 highs = dataE[0] - 128, lows = 128 - dataE[1];
    if (highs < 0 || highs > 64 || lows < 0 || lows > 64) refuseData();
    skip(2);
    need(highs + lows);
    std::fill_n(valuesA, 64, kBias);
    for (int32 i = 0; i < highs; ++i) valuesA[highs - 1 - i] = dataE[i] << 8 | 0x80;
    for (int32 i = 0; i < lows; ++i) {
      int32& value = valuesA[lows - 1 - i];
      value = (value & 0xFF00) | dataE[highs + i];
    }
    skip(highs + lows);
  }

  const uint8* dataE;
  int32 sizeE;
};

void decodeBlocks(const vpi_JpvParam& paramA, Reader readerA, eim_ByteImage& imageA) {
  const uint32 width = readerA.number(), height = readerA.number();
  if (std::max(width, height) > kMaxSide) refuseData();
  readerA.need(2 * int64((width + 7) / 8) * ((height + 7) / 8));
  imageA.size(width, height);
  Blocks blocks(paramA, width, height);
  blocks.forEach([&](int32 x, int32 y, int32 shift, int32 prediction) {
    Block values, block;
    readerA.block(values);
    for (int32 k = 0; k < 64; ++k) {
      const int32 frequency = kZigZag[k];
      const int64 value = int64(values[k] - kBias) * blocks.step(frequency);
      const int64 amplitude = k > 0 ? value * (1 << shift) : value + prediction;
      block[frequency] = int32(std::clamp<int64>(amplitude, -kMaxFrequency, kMaxFrequency));
    }
    const int32 mean = block[0];
    transform<inverse8>(block);
    const int32 columns = std::min<int32>(width - x, 8), rows = std::min<int32>(height - y, 8);
    for (int32 row = 0; row < rows; ++row) {
      uint8* const pixels = imageA.row(y + row) + x;
      for (int32 i = 0; i < columns; ++i) pixels[i] = ebs_clampToByte(block[8 * row + i] + 128);
    }
    return mean;
  });
}

}  // namespace

vpi_Ellipse::vpi_Ellipse(int32 radiusA, int32 widthA, int32 heightA)
    : aspectE(heightA > 0 ? int64(widthA) * 256 / heightA : 0) {
  const int64 radius = std::clamp(radiusA, 0, 10000);
  radius2E = widthA * (widthA * radius * radius / 10000);
}

int64 vpi_Ellipse::edge2(int64 dyA) const {
  const int64 dy = (aspectE * dyA + 128) >> 8;
  return radius2E - dy * dy;
}

void vpi_JpvParam::fields(ebs_Fields& fieldsA) {
  ebs_Object::fields(fieldsA);
  fieldsA.version(100, classId());
  fieldsA("floor =  ", floorE);
  fieldsA("factor = ", factorE);
  fieldsA("base =   ", baseE);
  fieldsA("radius = ", radiusE);
  fieldsA("out down exp = ", outDownExpE);
}

void vpi_JpvParam::stepTable(int32 (&tableA)[64]) const {
  for (int32 i = 0; i < 64; ++i) {
    const float step = i > 0 ? floorE + (i % 8 + i / 8) * factorE : floorE + baseE;
    tableA[i] = std::clamp(ebs_round(step), 1, 65536);
  }
}

void vpi_Jpv::fields(ebs_Fields& fieldsA) {
  ebs_Object::fields(fieldsA);
  fieldsA.version(100, classId());
  fieldsA("param = ", paramE);
}

void vpi_Jpv::encode(const eim_ByteImage& imageA, ebs_ByteArr& dataA) const {
  ebs_ByteArr blocks;
  encodeBlocks(paramE, imageA, blocks);
  vpi_huffmanEncode(blocks, dataA);
}

void vpi_Jpv::decode(const ebs_ByteArr& dataA, eim_ByteImage& imageA) const {
  ebs_ByteArr blocks;
  vpi_huffmanDecode(dataA, blocks);
  decodeBlocks(paramE, {blocks.data(), blocks.size()}, imageA);
}

void vpi_Jpv::encodeUV(const eim_UVByteImage& imageA, ebs_ByteArr& dataA) const {
  eim_ByteImage plane(imageA.width(), imageA.height());
  ebs_ByteArr container(4);
  std::transform(imageA.begin(), imageA.end(), plane.begin(), [](const ebs_UVByte& pixel) { return pixel.uE; });
  encodeBlocks(paramE, plane, container);
  vpi_writeBiased32(container.size() - 4, container.data(), 1);
  std::transform(imageA.begin(), imageA.end(), plane.begin(), [](const ebs_UVByte& pixel) { return pixel.vE; });
  encodeBlocks(paramE, plane, container);
  vpi_huffmanEncode(container, dataA);
}

void vpi_Jpv::decodeUV(const ebs_ByteArr& dataA, eim_UVByteImage& imageA) const {
  ebs_ByteArr container;
  vpi_huffmanDecode(dataA, container);
  Reader reader{container.data(), container.size()};
  reader.need(4);
  const int32 uSize = vpi_readBiased32(reader.dataE, 1);
  reader.skip(4);
  reader.need(uSize);
  eim_ByteImage uPlane, vPlane;
  decodeBlocks(paramE, {reader.dataE, uSize}, uPlane);
  reader.skip(uSize);
  decodeBlocks(paramE, reader, vPlane);
  if (!(uPlane.rect() == vPlane.rect())) refuseData();
  imageA.size(uPlane.width(), uPlane.height());
  for (int32 i = 0; i < imageA.size(); ++i) imageA.begin()[i] = {uPlane.begin()[i], vPlane.begin()[i]};
}
