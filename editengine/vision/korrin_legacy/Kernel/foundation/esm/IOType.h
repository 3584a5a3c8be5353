#pragma once

#include "foundation/ert/Types.h"

// The form of a stream. Kernel objects know two: text (2) and binary (every other value). The image types are found
// when a stream opens and are read by the image classes.
enum esm_IOType : int32 {
  esm_IO_DETECT = 1,  // found from the file's extension or the first bytes
  esm_IO_TEXT = 2,
  esm_IO_BINARY = 3,
  esm_IO_BINARY_4 = 4,  // older binary forms
  esm_IO_BINARY_5 = 5,
  esm_IO_TIFF = 6,
  esm_IO_BMP = 7,
  esm_IO_JPEG = 8,
  esm_IO_LZW_TIFF = 9,
  esm_IO_GIF = 10,
  esm_IO_PCX = 11,
  esm_IO_TGA = 12,
  esm_IO_PNM = 13,
  esm_IO_PNG = 14,
  esm_IO_PGM = 15,
  esm_IO_PPM = 16,
};

enum esm_SeekType : int32 { esm_SEEK_START = 0, esm_SEEK_CURRENT = 1, esm_SEEK_END = 2 };
