#include "images/eim/RGBByteImage.h"
#include "images/eim/SegmLCByteImage.h"
#include "tracking/epi/CommonDCR.h"

namespace {

void feed(const ebs_ObjectPtr& yImagePtrA, const ebs_ObjectPtr& uvImagePtrA, epi_CommonDCR& commonDCRA) {
  commonDCRA.set(epi_MAIN_BYTE_IMAGE).share(yImagePtrA);
  if (uvImagePtrA) {
    commonDCRA.set(epi_MAIN_UV_IMAGE).share(uvImagePtrA);
  } else {
    commonDCRA.remove(epi_MAIN_UV_IMAGE);
  }
  commonDCRA.set<ebs_StringObj>(epi_IMAGE_TAG);
  commonDCRA.set<ebs_IntObj>(epi_IMAGE_ID);
  commonDCRA.setApproved(true);
}

// Whether the image could be fed: as it is, or converted.
bool feed(eim_Image* imagePtrA, epi_CommonDCR& commonDCRA) {
  if (dynamic_cast<eim_ByteImage*>(imagePtrA)) {
    feed(ebs_ObjectPtr(imagePtrA), {}, commonDCRA);
  } else if (auto* const color = dynamic_cast<eim_SegmLCByteImage*>(imagePtrA)) {
    feed(ebs_ObjectPtr(&color->yImage()), ebs_ObjectPtr(&color->uvImage()), commonDCRA);
  } else if (dynamic_cast<eim_RGBByteImage*>(imagePtrA)) {
    eim_SegmLCByteImage converted(*imagePtrA);
    feed(&converted, commonDCRA);
  } else {
    return false;
  }
  return true;
}

}  // namespace

epi_CommonDCR& operator>>(const eim_ImagePtr& imagePtrA, epi_CommonDCR& commonDCRA) {
  if (feed(imagePtrA.ptr(), commonDCRA)) return commonDCRA;
  throw ert_Error(
      "epi_CommonDCR& operator>>( const eim_ImagePtr& imagePtrA, epi_CommonDCR& commonDCRA ): cannot assign '%s' to "
      "data carrier",
      imagePtrA ? imagePtrA->classId().name() : "NULL");
}

epi_CommonDCR& operator>>(const eim_Image& imageA, epi_CommonDCR& commonDCRA) {
  // What is converted need not be copied before.
  const ebs_ObjectPtr copy =
      dynamic_cast<const eim_RGBByteImage*>(&imageA) ? ert_make<eim_SegmLCByteImage>(imageA) : imageA.clone();
  if (feed(dynamic_cast<eim_Image*>(copy.ptr()), commonDCRA)) return commonDCRA;
  throw ert_Error(
      "epi_CommonDCR& operator>>( const eim_Image& imageA, epi_CommonDCR& commonDCRA ): unhandled image type '%s'",
      imageA.classId().name());
}

eim_ImagePtr epi_mainImage(const ebs_ObjectSet& entriesA, bool colorA) {
  const ebs_ObjectRef& yImage = entriesA.objectRef(epi_MAIN_BYTE_IMAGE);
  eim_ImagePtr image;
  if (!colorA || !entriesA.contains(epi_MAIN_UV_IMAGE)) return image = static_cast<const ebs_ObjectPtr&>(yImage);
  const auto color = ert_make<eim_SegmLCByteImage>();
  color->imagePtr(yImage, entriesA.objectRef(epi_MAIN_UV_IMAGE));
  return image = color;
}
