/*
 * Sends a bitmap to the reader or writer of the format that its stream reports, and holds the row
 * and size helpers that the formats share. Formats without support end in an exception that names
 * the reason. A reader first calls egr_createFor, which checks the claimed size against the stream
 * and sizes the bitmap, and then egr_readRows for the pixels.
 */
#include "images/egr/PictureFiles.h"

esm_OutStream& egr_Bitmap::write(esm_OutStream& outA) const {
  switch (outA.ioType()) {
    case esm_IO_TEXT:
    case esm_IO_BINARY:
      return ebs_writeFields(outA, *this);
    case esm_IO_TIFF:
      return writeTiff(outA, false);
    case esm_IO_BMP:
      return egr_Bmp::write(outA, *this);
    case esm_IO_PGM:
      return egr_Pgm::write(outA, *this);
    case esm_IO_PPM:
      return egr_Ppm::write(outA, *this);
    case esm_IO_JPEG:
      return writeJpg(outA, 0);
    case esm_IO_LZW_TIFF:
      throw esm_Error("egr_Bitmap::write( esm_OutStream& outA ) const:\nCreation of LZW image types is diabled");
    case esm_IO_GIF:
      throw ert_NotImplementedError(
          "esm_OutStream& egr_Bitmap::write(esm_OutStream& outA ) const: GIF format is not supported yet ");
    case esm_IO_PNG:
      throw ert_NotImplementedError(
          "esm_OutStream& egr_Bitmap::write( esm_OutStream& outA ) const: PNG format is not supported yet");
    default:
      throw esm_Error("egr_Bitmap::write( esm_OutStream& outA ) const: unsupported io type");
  }
}

esm_OutStream& egr_Bitmap::writeTiff(esm_OutStream& outA, bool lzwCmprA) const {
  if (lzwCmprA) {
    throw esm_Error(
        "esm_OutStream& egr_Bitmap::writeTiff( esm_OutStream& outA, bool lzwCmprA ) const:\nCreation of LZW image "
        "types is diabled");
  }
  return egr_Tiff::write(outA, *this);
}

esm_OutStream& egr_Bitmap::writeJpg(esm_OutStream&, int32) const {
  throw ert_NotImplementedError(
      "esm_OutStream& egr_Bitmap::writeJpg( esm_OutStream& outA, int32 qualityA ) const: not implemented for given io "
      "type");
}

esm_InStream& egr_Bitmap::read(esm_InStream& inA) {
  // The end of the message for the throw below. Cases that give up replace it and break, while
  // supported formats return before it is used.
  const char* refused = "  esm_InStream& inA ): not implemented for given io type";
  switch (inA.ioType()) {
    case esm_IO_TEXT:
    case esm_IO_BINARY:
      return ebs_readFields(inA, *this);
    case esm_IO_TIFF:
      return egr_Tiff::read(inA, *this);
    case esm_IO_BMP:
      return egr_Bmp::read(inA, *this);
    case esm_IO_PGM:
      // The check only peeks at the signature, so egr_Pgm::read still finds it in the stream. Text
      // variants such as "P2" are refused here.
      if (egr_Pgm::isBinary(inA)) return egr_Pgm::read(inA, *this);
      refused = " esm_InStream& inA ): not implemented for io type esm_IO_PGM";
      break;
    case esm_IO_PPM:
      if (egr_Ppm::isBinary(inA)) return egr_Ppm::read(inA, *this);
      refused = " esm_InStream& inA ): not implemented for io type esm_IO_PPM";
      break;
    case esm_IO_GIF:
      refused = "  esm_InStream& inA ): not implemented for GIF format";
      break;
    case esm_IO_PNG:
      refused = " esm_InStream& inA ): not implemented for PNG format";
      break;
    default:
      break;
  }
  throw ert_NotImplementedError("esm_InStream& egr_Bitmap::read(%s", refused);
}

void egr_createFor(esm_InStream& inA, int64 bytesPerRowA, egr_Bitmap& bitmapA, egr_PixelType pixelTypeA, int64 widthA,
                   int64 heightA) {
  // Checked in 64 bits before the casts to int32 below, so that a size such as 2147483648 is
  // refused instead of wrapping to a negative one.
  const bool fits = widthA >= 0 && widthA <= INT32_MAX && heightA >= 0 && heightA <= INT32_MAX;
  // Dividing avoids the overflow that heightA * bytesPerRowA could have. With 40 bytes left and 2
  // rows, a row may take up to 20 bytes. Without rows the test is skipped, which also avoids a
  // division by zero.
  if (!fits || (heightA > 0 && bytesPerRowA > inA.remaining() / heightA)) {
    inA.error("the rest of the data holds no picture of %lli x %lli pixels", static_cast<long long>(widthA),
              static_cast<long long>(heightA));
  }
  const bool isEmpty = widthA == 0 || heightA == 0;  // then the other side may say anything
  bitmapA.create(pixelTypeA, isEmpty ? 0 : static_cast<int32>(widthA), isEmpty ? 0 : static_cast<int32>(heightA));
}

// The bitmap must be egr_BYTE_GRAY or have pixels that hold red, green and blue in their low 24
// bits, as the type is not checked here.
void egr_writeRows(esm_OutStream& outA, const egr_Bitmap& bitmapA) {
  const int32 width = bitmapA.width();
  if (bitmapA.pixelType() == egr_BYTE_GRAY) {
    for (int32 y = 0; y < bitmapA.height(); ++y) outA.write(bitmapA.row(y), 1, width);
    return;
  }
  // One buffer serves all rows, so that each coloured row goes out in a single call.
  std::vector<uint8> bytes(3 * size_t(width));
  for (int32 y = 0; y < bitmapA.height(); ++y) {
    uint8* next = bytes.data();
    for (int32 x = 0; x < width; ++x) {
      const uint32 pixel = bitmapA.pixel(x, y);
      // Red goes first whatever the byte order of the machine: 0x3366CC becomes 33 66 CC.
      for (const int32 shift : {16, 8, 0}) *next++ = static_cast<uint8>(pixel >> shift);
    }
    outA.write(bytes.data(), 1, bytes.size());
  }
}

// Fills the rows from firstA up to but not including endA, so that a picture in several strips can
// be read piece by piece. The bitmap must already have its size and type.
void egr_readRows(esm_InStream& inA, egr_Bitmap& bitmapA, int32 firstA, int32 endA) {
  const int32 width = bitmapA.width();
  if (bitmapA.pixelType() == egr_BYTE_GRAY) {
    for (int32 y = firstA; y < endA; ++y) inA.read(bitmapA.row(y), 1, width);
    return;
  }
  std::vector<uint8> bytes(3 * size_t(width));
  for (int32 y = firstA; y < endA; ++y) {
    inA.read(bytes.data(), 1, bytes.size());
    const uint8* next = bytes.data();
    for (int32 x = 0; x < width; ++x, next += 3) bitmapA.setPixel(x, y, next[0] << 16 | next[1] << 8 | next[2]);
  }
}
