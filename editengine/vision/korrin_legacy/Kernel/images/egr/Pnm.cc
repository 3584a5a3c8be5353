#include <cctype>

#include "images/egr/PictureFiles.h"

// Binary PNM files:
//   "P5" for a gray picture (PGM), "P6" for one with colours (PPM)
//   width, height and greatest value as decimal numbers, each after white space and '#' comments
//   one white-space character, or a carriage return and a line feed
//   the rows from top to bottom: a byte for each gray pixel; red, green and blue for each coloured one
// The greatest value stands for full brightness.

namespace {

struct Format {
  const char* className;
  const char* name;
  const char* extension;
  uint8 digit;
  egr_PixelType pixelType;
};
constexpr Format kPgm{"egr_Pgm", "PGM", "pgm", '5', egr_BYTE_GRAY};
constexpr Format kPpm{"egr_Ppm", "PPM", "ppm", '6', egr_LONG_RGB};

bool hasSignature(esm_InStream& inA, const Format& formatA) {
  uint8 bytes[2] = {};
  inA._peek(bytes, sizeof bytes);
  return (bytes[0] == 'P' || bytes[0] == 'p') && bytes[1] == formatA.digit;
}

esm_OutStream& writeFile(esm_OutStream& outA, const egr_Bitmap& bitmapA, const Format& formatA) {
  if (bitmapA.pixelType() != formatA.pixelType) {
    throw ert_Error(
        "esm_OutStream& egr_Bitmap::write( esm_OutStream& outA ) const: %s format does not support writing bitmap of "
        "pixeltype '%s'",
        formatA.extension, egr_string(bitmapA.pixelType()).c_str());
  }
  outA.write(ebs_String::fromFormat("P%c\n#\n%d %d\n255\n", formatA.digit, bitmapA.width(), bitmapA.height()).c_str());
  egr_writeRows(outA, bitmapA);
  return outA;
}

// A comment in the middle of a number does not end it. Without digits the number is 0.
int32 readNumber(esm_InStream& inA, const Format& formatA) {
  int64 number = 0;
  inA.skipWhiteSpace();
  for (int32 digits = 0; inA.peek() > ' ';) {
    const uint8 next = inA.get();
    if (next == '#') {
      while (!inA.eof() && inA.get() != '\n') continue;
    } else if (std::isdigit(next) && ++digits < 1024) {
      number = std::min<int64>(10 * number + next - '0', INT32_MAX);
    } else {
      throw ert_NotImplementedError(
          "esm_InStream& %s::read( esm_InStream& inA, egr_Bitmap& bitmapA ) const ): Corrupt %s header",
          formatA.className, formatA.name);
    }
  }
  return static_cast<int32>(number);
}

// Spreads the bytes from 0 to maxA over all values.
void stretchValues(egr_Bitmap& bitmapA, int32 maxA) {
  uint8 values[256];
  for (int32 i = 0; i < 256; ++i) values[i] = static_cast<uint8>((std::min(i, maxA) * 255 + maxA / 2) / maxA);
  for (int32 y = 0; y < bitmapA.height(); ++y) {
    uint8* const row = bitmapA.row(y);
    for (int32 i = 0; i < bitmapA.bytesPerRow(); ++i) row[i] = values[row[i]];
  }
}

esm_InStream& readFile(esm_InStream& inA, egr_Bitmap& bitmapA, const Format& formatA) {
  if (!hasSignature(inA, formatA)) {
    throw ert_NotImplementedError(
        "esm_InStream& %s::read( esm_InStream& inA, egr_Bitmap& bitmapA ) const ): This is not a binary %s file",
        formatA.className, formatA.name);
  }
  inA.get();
  inA.get();
  const int32 width = readNumber(inA, formatA), height = readNumber(inA, formatA), max = readNumber(inA, formatA);
  if (max < 1 || max > 255) {
    throw ert_NotImplementedError(
        "esm_InStream& %s::read( esm_InStream& inA, egr_Bitmap& bitmapA ) const ): greatest value %i is not between 1 "
        "and 255",
        formatA.className, max);
  }
  if (inA.get() == '\r') inA.get();
  egr_createFor(inA, formatA.pixelType == egr_BYTE_GRAY ? width : 3 * int64(width), bitmapA, formatA.pixelType, width,
                height);
  egr_readRows(inA, bitmapA, 0, bitmapA.height());
  if (max < 255) stretchValues(bitmapA, max);
  return inA;
}

}  // namespace

bool egr_Pgm::isBinary(esm_InStream& inA) { return hasSignature(inA, kPgm); }
esm_OutStream& egr_Pgm::write(esm_OutStream& outA, const egr_Bitmap& bitmapA) { return writeFile(outA, bitmapA, kPgm); }
esm_InStream& egr_Pgm::read(esm_InStream& inA, egr_Bitmap& bitmapA) { return readFile(inA, bitmapA, kPgm); }

bool egr_Ppm::isBinary(esm_InStream& inA) { return hasSignature(inA, kPpm); }
esm_OutStream& egr_Ppm::write(esm_OutStream& outA, const egr_Bitmap& bitmapA) { return writeFile(outA, bitmapA, kPpm); }
esm_InStream& egr_Ppm::read(esm_InStream& inA, egr_Bitmap& bitmapA) { return readFile(inA, bitmapA, kPpm); }
