#include "images/eim/UVByteImage.h"

namespace {

constexpr char kPaste[] =
    "void eim_UVByteImage::copy( int32 xA, int32 yA, const eim_Image& imageA, const ets_IntRect& sectionA ):\n";

}  // namespace

const eim_CopyTexts eim_UVByteImage::kCopyTexts = {
    .cutFromItself = "void eim_UVByteImage::copy( const eim_Image& imageA, const ets_IntRect& sectionA ):\n: ",
    .pasteIntoItself = kPaste,
    .outside = kPaste,
    .outsideWarns = true};

eim_Image& eim_UVByteImage::operator=(const eim_Image& imageA) {
  if (&imageA != this && !takePixels<eim_UVByteImage>(imageA)) {
    throw ert_Error(
        "eim_Image& eim_UVByteImage::operator=( const eim_Image& imageA ): attempt to copy an unhandled type \"%s\"",
        eim_string(imageA.imageType()).c_str());
  }
  return *this;
}

bool eim_UVByteImage::convertFrom(const ebs_Object& objectA) { return convertStored(objectA); }

void eim_UVByteImage::paste(int32 xA, int32 yA, const eim_Image& imageA, const ets_IntRect& sectionA) {
  if (!pastePixels<eim_UVByteImage>(xA, yA, imageA, sectionA)) {
    throw ert_Error("%s: source image (%s) not handled", kPaste, imageA.classId().name());
  }
}

void eim_UVByteImage::fields(ebs_Fields& fieldsA) {
  ebs_Object::fields(fieldsA);
  fieldsA.inlineVersion(100, staticClassId());
  pixelFields(fieldsA);
}
