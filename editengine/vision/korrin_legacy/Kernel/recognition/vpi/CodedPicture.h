#pragma once

#include "foundation/esm/MemStreams.h"
#include "recognition/vpi/Jpv.h"

// What pre-images and pre-cues have in common.

// The luminance and, when there are colours, the chrominance of a picture.
struct vpi_Planes {
  const eim_ByteImage* yPtrE = nullptr;  // null for images of other classes than these two
  const eim_UVByteImage* uvPtrE = nullptr;
};
// Of an eim_ByteImage or eim_SegmLCByteImage. Throws when its chrominance, which allowColorA asks for, does not lie
// pixel by pixel on the luminance. The signature begins the message.
vpi_Planes vpi_planes(const eim_Image& imageA, bool allowColorA, const char* signatureA);

// A picture as vpi_Jpv codes it, with what is needed to get it back.
struct vpi_CodedPicture {
  void getByteImage(eim_ByteImage& imageA) const;
  // At the size of the luminance.
  void getUVByteImage(eim_UVByteImage& imageA) const;

  int32 widthE = 0;
  int32 heightE = 0;
  ebs_ByteArr yDataE;
  ebs_ByteArr uvDataE;  // empty without colours
  float uvScaleE = 1;   // the size of the chrominance against the luminance
  vpi_JpvParam yParamE;
  vpi_JpvParam uvParamE;
};

// How pictures are coded.
struct vpi_PictureCoder {
  // The chrominance comes at its own scale; null without colours.
  vpi_CodedPicture encode(const eim_ByteImage& yImageA, const eim_UVByteImage* uvImagePtrA) const;
  // By how much the luminance's steps grow: its contrast in the ellipse in the middle against the reference. So all
  // pictures take about as many bytes.
  float contrastFactor(const eim_ByteImage& imageA) const;

  bool allowColorE = true;
  float uvScaleE = 1;
  vpi_JpvParam yParamE;
  vpi_JpvParam uvParamE;
  float yRefContrastE = -1;  // a standard deviation; without a positive one the steps stay as they are
};

// How many bytes an object takes in binary. Stored objects hold this number, too, which must be 0 while they are
// measured.
int32 vpi_binarySize(const ebs_Object& objectA);

// The fields of listA, in binary streams as one block with its sum:
//   4 bytes the size, the fields, 4 bytes the sum of the bytes
template <class List>
void vpi_checkedBlock(ebs_Fields& fieldsA, const char* readSignatureA, List listA);

// The two steps of a block.
void vpi_writeBlock(esm_OutStream& outA, const uint8* bytesA, int32 sizeA);
// Throws when the sum is wrong.
ebs_ByteArr vpi_readBlock(esm_InStream& inA, const char* signatureA);

template <class List>
void vpi_checkedBlock(ebs_Fields& fieldsA, const char* readSignatureA, List listA) {
  if (fieldsA.isText()) {
    listA(fieldsA);
  } else if (fieldsA.reading()) {
    const ebs_ByteArr bytes = vpi_readBlock(fieldsA.in(), readSignatureA);
    esm_InMemStream in(bytes.data(), bytes.size(), esm_IO_BINARY);
    ebs_Fields fields(in);
    listA(fields);
  } else {
    esm_OutMemStream out(esm_IO_BINARY);
    ebs_Fields fields(out);
    listA(fields);
    vpi_writeBlock(fieldsA.out(), out.data(), int32(out.size()));
  }
}
