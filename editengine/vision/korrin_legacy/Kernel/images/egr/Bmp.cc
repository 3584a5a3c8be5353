#include <algorithm>
#include <vector>

#include "images/egr/PictureFiles.h"

// BMP files, all numbers little-endian:
//   0   "BM", uint32 size of the file, uint32 0, uint32 offset of the rows
//   14  uint32 40 (the size of this part), int32 width, int32 height, uint16 1, uint16 bits for each pixel, uint32 0
//       when not compressed, uint32 size of the rows or 0, int32 and int32 resolution, uint32 number of colours in the
//       palette (0: as many as the bits allow), uint32 number of important colours
//   54  with at most 8 bits for each pixel, the palette: blue, green, red and 0 for each colour
// The rows lie from bottom to top, or from top to bottom when the height is negative, each padded to a multiple of 4
// bytes: indices into the palette, the leftmost in the high bits, or blue, green and red for each pixel.

namespace {

constexpr uint16 kMagic = 0x4D42;
constexpr uint32 kHeadersSize = 54, kInfoHeaderSize = 40;

int64 bytesPerRow(int64 widthA, int32 bitsPerPixelA) { return (widthA * bitsPerPixelA + 31) / 32 * 4; }

// Writes each pixel as putPixel( red, green, blue, next ) puts it.
template <class Function>
esm_OutStream& writeFile(esm_OutStream& outA, const egr_Bitmap& bitmapA, uint16 bitsPerPixelA, Function putPixelA) {
  const egr_PixelType pixelType = bitmapA.pixelType();
  if (pixelType == egr_BIT_MASK) {
    throw ert_NotImplementedError(
        "esm_OutStream& egr_Bmp::write%iBit( esm_OutStream& outA, const egr_Bitmap& bitmapA ): pixel type '%s' is not "
        "yet implemented",
        bitsPerPixelA, egr_string(pixelType).c_str());
  }
  const uint32 colors = bitsPerPixelA == 8 ? 256 : 0;
  const uint32 offset = kHeadersSize + 4 * colors;
  std::vector<uint8> bytes(bytesPerRow(bitmapA.width(), bitsPerPixelA));
  outA << kMagic << uint32(offset + bytes.size() * bitmapA.height()) << uint32(0) << offset;
  outA << kInfoHeaderSize << bitmapA.width() << bitmapA.height() << uint16(1) << bitsPerPixelA;
  for (int32 i = 0; i < 6; ++i) outA << uint32(0);
  for (uint32 i = 0; i < colors; ++i) outA << 0x010101 * i;
  for (int32 y = bitmapA.height() - 1; y >= 0; --y) {
    uint8* next = bytes.data();
    for (int32 x = 0; x < bitmapA.width(); ++x, next += bitsPerPixelA / 8) {
      uint8 red, green, blue, alpha;
      egr_decompose(pixelType, bitmapA.pixel(x, y), red, green, blue, alpha);
      putPixelA(red, green, blue, next);
    }
    outA.write(bytes.data(), 1, bytes.size());
  }
  return outA;
}

}  // namespace

esm_OutStream& egr_Bmp::write(esm_OutStream& outA, const egr_Bitmap& bitmapA) {
  return bitmapA.pixelType() == egr_BYTE_GRAY ? write8Bit(outA, bitmapA) : write24Bit(outA, bitmapA);
}

esm_OutStream& egr_Bmp::write8Bit(esm_OutStream& outA, const egr_Bitmap& bitmapA) {
  return writeFile(outA, bitmapA, 8, [](uint8 red, uint8 green, uint8 blue, uint8* next) {
    *next = (red * 19596 + green * 38469 + blue * 7471 + 32768) >> 16;
  });
}

esm_OutStream& egr_Bmp::write24Bit(esm_OutStream& outA, const egr_Bitmap& bitmapA) {
  return writeFile(outA, bitmapA, 24, [](uint8 red, uint8 green, uint8 blue, uint8* next) {
    next[0] = blue;
    next[1] = green;
    next[2] = red;
  });
}

esm_InStream& egr_Bmp::read(esm_InStream& inA, egr_Bitmap& bitmapA) {
  constexpr char kSignature[] = "void egr_Bmp::read( esm_InStream& inA, egr_Bitmap& bitmapA )";
  const int64 start = inA.tellg();
  uint16 magic = 0, planes = 0, bitsPerPixel = 0;
  uint32 unused = 0, offset = 0, infoHeaderSize = 0, compression = 0, colors = 0;
  int32 width = 0, height = 0;
  inA >> magic >> unused >> unused >> offset >> infoHeaderSize;
  if (magic != kMagic) throw ert_Error("%s: wrong magic number, file is not bmp type", kSignature);
  if (infoHeaderSize != kInfoHeaderSize) {
    throw ert_Error("%s: wrong size of info header (%u != %u)", kSignature, infoHeaderSize, kInfoHeaderSize);
  }
  inA >> width >> height >> planes >> bitsPerPixel >> compression >> unused >> unused >> unused >> colors >> unused;
  if (planes != 1) throw ert_Error("%s: more than one color plane (%d)", kSignature, planes);
  if (compression != 0) throw ert_Error("%s: compressed bitmaps are not supported", kSignature);
  if (bitsPerPixel != 1 && bitsPerPixel != 4 && bitsPerPixel != 8 && bitsPerPixel != 24) {
    throw ert_Error(
        "esm_InStream& egr_Bmp::read24Bit( esm_InStream& inA, egr_Bitmap& bitmapA ): wrong color depth (%d)",
        bitsPerPixel);
  }

  // Indices beyond the colours that the file has are black.
  std::vector<uint32> palette(bitsPerPixel == 24 ? 0 : 1 << bitsPerPixel);
  if (colors == 0 || colors > palette.size()) colors = static_cast<uint32>(palette.size());
  for (uint32 i = 0; i < colors; ++i) {
    inA >> palette[i];
    palette[i] &= 0xFFFFFF;
  }
  const bool isGray = bitsPerPixel == 8 && std::all_of(palette.begin(), palette.end(),
                                                       [](uint32 color) { return color == (color & 0xFF) * 0x010101; });
  inA.seekg(std::max(inA.tellg(), start + offset), esm_SEEK_START);

  egr_createFor(inA, bytesPerRow(width, bitsPerPixel), bitmapA, isGray ? egr_BYTE_GRAY : egr_LONG_RGB, width,
                std::abs(int64(height)));
  std::vector<uint8> bytes(bytesPerRow(bitmapA.width(), bitsPerPixel));
  for (int32 i = 0; i < bitmapA.height(); ++i) {
    inA.read(bytes.data(), 1, bytes.size());
    const int32 y = height < 0 ? i : bitmapA.height() - 1 - i;
    for (int32 x = 0; x < bitmapA.width(); ++x) {
      if (bitsPerPixel == 24) {
        const uint8* const pixel = &bytes[3 * size_t(x)];
        bitmapA.setPixel(x, y, pixel[2] << 16 | pixel[1] << 8 | pixel[0]);
      } else {
        const int64 bit = int64(x) * bitsPerPixel;
        const uint32 index = bytes[bit / 8] >> (8 - bitsPerPixel - bit % 8) & ((1 << bitsPerPixel) - 1);
        bitmapA.setPixel(x, y, palette[index]);
      }
    }
  }
  return inA;
}
