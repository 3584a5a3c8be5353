#pragma once

#include "images/egr/Bitmap.h"

// Bitmaps as picture files. egr_Bitmap::write and read choose the format by the type of their stream; the functions
// here serve any stream that is no text. They throw for pictures that they cannot write and for files that they cannot
// read; the bitmap may then be partly read. The formats stand in the source files.

// BMP files.
namespace egr_Bmp {
// Gray bitmaps with 8 bits for each pixel, colours with 24. There are no files of masks.
esm_OutStream& write(esm_OutStream& outA, const egr_Bitmap& bitmapA);
// Colours become gray.
esm_OutStream& write8Bit(esm_OutStream& outA, const egr_Bitmap& bitmapA);
esm_OutStream& write24Bit(esm_OutStream& outA, const egr_Bitmap& bitmapA);
// The bitmap becomes egr_BYTE_GRAY or egr_LONG_RGB.
esm_InStream& read(esm_InStream& inA, egr_Bitmap& bitmapA);
}  // namespace egr_Bmp

// Binary PGM files, of egr_BYTE_GRAY bitmaps.
namespace egr_Pgm {
bool isBinary(esm_InStream& inA);
esm_OutStream& write(esm_OutStream& outA, const egr_Bitmap& bitmapA);
esm_InStream& read(esm_InStream& inA, egr_Bitmap& bitmapA);
}  // namespace egr_Pgm

// Binary PPM files, of egr_LONG_RGB bitmaps.
namespace egr_Ppm {
bool isBinary(esm_InStream& inA);
esm_OutStream& write(esm_OutStream& outA, const egr_Bitmap& bitmapA);
esm_InStream& read(esm_InStream& inA, egr_Bitmap& bitmapA);
}  // namespace egr_Ppm

// Uncompressed TIFF files, of egr_BYTE_GRAY and egr_LONG_RGB bitmaps.
namespace egr_Tiff {
esm_OutStream& write(esm_OutStream& outA, const egr_Bitmap& bitmapA);
// Also reads pictures with a palette.
esm_InStream& read(esm_InStream& inA, egr_Bitmap& bitmapA);
}  // namespace egr_Tiff

// What the formats share.

// Sizes a bitmap for a picture each row of which takes bytesPerRowA bytes in the rest of the stream. Throws before it
// allocates when the stream does not hold them.
void egr_createFor(esm_InStream& inA, int64 bytesPerRowA, egr_Bitmap& bitmapA, egr_PixelType pixelTypeA, int64 widthA,
                   int64 heightA);
// Rows of egr_BYTE_GRAY or egr_LONG_RGB bitmaps without gaps: a byte for each gray pixel; red, green and blue for each
// coloured one.
void egr_writeRows(esm_OutStream& outA, const egr_Bitmap& bitmapA);
void egr_readRows(esm_InStream& inA, egr_Bitmap& bitmapA, int32 firstA, int32 endA);
