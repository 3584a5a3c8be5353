#include "recognition/vpi/CodedPicture.h"

#include <numeric>

#include "images/eim/FilterWarp.h"
#include "images/eim/SegmLCByteImage.h"

vpi_Planes vpi_planes(const eim_Image& imageA, bool allowColorA, const char* signatureA) {
  if (const auto* const bytes = dynamic_cast<const eim_ByteImage*>(&imageA)) return {bytes};
  const auto* const colors = dynamic_cast<const eim_SegmLCByteImage*>(&imageA);
  if (!colors) return {};
  vpi_Planes planes{&colors->yImage()};
  if (!allowColorA) return planes;
  planes.uvPtrE = &colors->uvImage();
  if (!(planes.uvPtrE->rect() == planes.yPtrE->rect())) {
    throw ert_Error("%s:\nLuminance and crominance images differ in size.", signatureA);
  }
  if (!(colors->uvOffset() == ets_Int2DVec())) {
    throw ert_Error("%s:\nOffset between luminance and crominance image.", signatureA);
  }
  return planes;
}

void vpi_CodedPicture::getByteImage(eim_ByteImage& imageA) const { vpi_Jpv(yParamE).decode(yDataE, imageA); }

void vpi_CodedPicture::getUVByteImage(eim_UVByteImage& imageA) const {
  if (uvScaleE == 1) return vpi_Jpv(uvParamE).decodeUV(uvDataE, imageA);
  eim_UVByteImage coded;
  vpi_Jpv(uvParamE).decodeUV(uvDataE, coded);
  ets_Float2DAlt alt;
  alt.setScaling(1 / uvScaleE, {});
  eim_filterWarp(imageA, coded, alt, widthE, heightE, 3, true);
}

vpi_CodedPicture vpi_PictureCoder::encode(const eim_ByteImage& yImageA, const eim_UVByteImage* uvImagePtrA) const {
  vpi_CodedPicture picture;
  picture.widthE = yImageA.width();
  picture.heightE = yImageA.height();
  picture.uvScaleE = uvScaleE;
  picture.yParamE = yParamE;
  picture.uvParamE = uvParamE;
  const float factor = contrastFactor(yImageA);
  picture.yParamE.factorE *= factor;
  picture.yParamE.baseE *= factor;
  vpi_Jpv(picture.yParamE).encode(yImageA, picture.yDataE);
  if (uvImagePtrA) vpi_Jpv(uvParamE).encodeUV(*uvImagePtrA, picture.uvDataE);
  return picture;
}

float vpi_PictureCoder::contrastFactor(const eim_ByteImage& imageA) const {
  const int32 width = imageA.width(), height = imageA.height();
  if (!(yRefContrastE > 0) || imageA.size() == 0) return 1;
  const vpi_Ellipse ellipse(yParamE.radiusE, width, height);
  int64 count = 0, sum = 0, squares = 0;
  for (int32 y = 0; y < height; ++y) {
    const int64 limit = ellipse.edge2(2 * int64(y) - height);
    for (int32 x = 0; x < width; ++x) {
      const int64 dx = 2 * int64(x) - width;
      if (dx * dx >= limit) continue;
      const int64 pixel = imageA.row(y)[x];
      ++count;
      sum += pixel;
      squares += pixel * pixel;
    }
  }
  if (count == 0) return 0;
  const float mean = double(sum) / count, square = double(squares) / count;
  return std::sqrt(std::max(square - mean * mean, 0.0f)) / yRefContrastE;
}

int32 vpi_binarySize(const ebs_Object& objectA) {
  ebs_ByteArr bytes;
  objectA.writeBytes(bytes, esm_IO_BINARY);
  return bytes.size();
}

void vpi_writeBlock(esm_OutStream& outA, const uint8* bytesA, int32 sizeA) {
  outA << sizeA;
  outA.write(bytesA, 1, sizeA);
  outA << std::accumulate(bytesA, bytesA + sizeA, uint32(0));
}

ebs_ByteArr vpi_readBlock(esm_InStream& inA, const char* signatureA) {
  ebs_ByteArr bytes(inA.readCount(1));
  inA.read(bytes.data(), 1, bytes.size());
  uint32 sum = 0;
  inA >> sum;
  if (sum != std::accumulate(bytes.begin(), bytes.end(), uint32(0))) {
    throw ert_Error("%s:\nchecksum test failed", signatureA);
  }
  return bytes;
}
