#include "images/eim/PreImage.h"

#include "images/eim/RGBByteImage.h"
#include "images/eim/SegmLCByteImage.h"

namespace {

[[noreturn]] void notAvailable(const eim_PreImage& preImageA, const char* signatureA) {
  throw ert_Error("%s:\nFunction is not available in %s", signatureA, preImageA.classId().name());
}

void needByteImage(const eim_PreImage& preImageA, const char* signatureA) {
  if (!preImageA.hasByteImage()) throw ert_Error("%s:\npre image has no byte image", signatureA);
}

}  // namespace

void eim_PreImage::getByteImage(eim_ByteImage&) const {
  notAvailable(*this, "void eim_PreImage::getByteImage( eim_ByteImage& imageA ) const");
}

void eim_PreImage::getUVByteImage(eim_UVByteImage&) const {
  notAvailable(*this, "void eim_PreImage::getUVByteImage( eim_UVByteImage& imageA ) const");
}

void eim_PreImage::getSegmLCByteImage(eim_SegmLCByteImage& imageA) const {
  needByteImage(*this, "void eim_PreImage::getSegmLCByteImage( eim_SegmLCByteImage& imageA ) const");
  if (hasUVByteImage()) {
    const auto luminance = ert_make<eim_ByteImage>();
    const auto chrominance = ert_make<eim_UVByteImage>();
    getByteImage(*luminance);
    getUVByteImage(*chrominance);
    imageA.imagePtr(luminance, chrominance);
  } else {
    eim_ByteImage luminance;
    getByteImage(luminance);
    imageA = luminance;
  }
}

void eim_PreImage::getRGBByteImage(eim_RGBByteImage& imageA) const {
  needByteImage(*this, "virtual void eim_PreImage::getRGBByteImage( eim_RGBByteImage& imageA ) const");
  eim_SegmLCByteImage colors;
  getSegmLCByteImage(colors);
  imageA = colors;
}

void eim_PreImage::getImage(eim_Image& imageA) const {
  if (auto* const bytes = dynamic_cast<eim_ByteImage*>(&imageA)) {
    getByteImage(*bytes);
  } else if (auto* const colors = dynamic_cast<eim_SegmLCByteImage*>(&imageA)) {
    getSegmLCByteImage(*colors);
  } else if (auto* const chrominance = dynamic_cast<eim_UVByteImage*>(&imageA)) {
    getUVByteImage(*chrominance);
  } else if (auto* const rgb = dynamic_cast<eim_RGBByteImage*>(&imageA)) {
    getRGBByteImage(*rgb);
  } else {
    throw ert_Error("void eim_PreImage::getImage( eim_Image& imageA ) const:\ncannot convert to image %s",
                    imageA.classId().name());
  }
}

ebs_ObjectRef eim_PreImageCreator::createPreImage(const eim_Image& imageA) const {
  ebs_ObjectRef preImage(preImageClassId());
  createPreImage(imageA, preImage.object<eim_PreImage>());
  return preImage;
}

ebs_ObjectRef eim_PreImageCreator::createPreImage(const char* fileNameA) const {
  ebs_ObjectRef preImage(preImageClassId());
  createPreImage(fileNameA, preImage.object<eim_PreImage>());
  return preImage;
}
