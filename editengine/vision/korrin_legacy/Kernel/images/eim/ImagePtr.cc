#include "images/eim/ImagePtr.h"

#include "foundation/ebs/ObjectRef.h"
#include "images/eim/ComplexImage.h"
#include "images/eim/FloatImage.h"
#include "images/eim/PyramidalImage.h"
#include "images/eim/RGBByteImage.h"
#include "images/eim/SegmLCByteImage.h"
#include "images/eim/ShortImage.h"
#include "images/eim/StereoImage.h"

eim_ImagePtr& eim_ImagePtr::operator=(const ebs_ObjectPtr& objectPtrA) {
  eim_Image* const image = dynamic_cast<eim_Image*>(objectPtrA.ptr());
  if (objectPtrA && !image) {
    throw ert_Error(
        "eim_ImagePtr& eim_ImagePtr::operator=( const ebs_ObjectPtr& objectPtrA ): pointer references wrong object "
        "'%s'",
        objectPtrA->classId().name());
  }
  ert_TmplPtr<eim_Image>::operator=(image);
  return *this;
}

eim_ImagePtr& eim_ImagePtr::create(const ebs_ClassId& classIdA) {
  if (!classIdA.isKindOf(eim_Image::staticClassId())) {
    throw ert_Error(
        "eim_ImagePtr::create( const ebs_ClassId& classIdA ): request to create a class '%s' that is not derived from "
        "eim_Image",
        classIdA.name());
  }
  return *this = ebs_ObjectPtr().create(classIdA);
}

eim_ImagePtr& eim_ImagePtr::create(eim_ImageType typeA) {
  switch (typeA) {
    case eim_ImageType::ByteImage:
      return *this = ert_make<eim_ByteImage>();
    case eim_ImageType::FloatImage:
      return *this = ert_make<eim_FloatImage>();
    case eim_ImageType::ComplexImage:
      return *this = ert_make<eim_ComplexImage>();
    case eim_ImageType::AbsPhaseImage:
      return *this = ert_make<eim_AbsPhaseImage>();
    case eim_ImageType::RGBByteImage:
      return *this = ert_make<eim_RGBByteImage>();
    case eim_ImageType::UVByteImage:
      return *this = ert_make<eim_UVByteImage>();
    case eim_ImageType::SegmLCByteImage:
      return *this = ert_make<eim_SegmLCByteImage>();
    case eim_ImageType::IntImage:
      return *this = ert_make<eim_IntImage>();
    case eim_ImageType::ShortImage:
      return *this = ert_make<eim_ShortImage>();
    case eim_ImageType::PyramidalImage:
    case eim_ImageType::PyramidalByteImage:
      return *this = ert_make<eim_PyramidalImage>();
    case eim_ImageType::StereoImage:
    case eim_ImageType::StereoByteImage:
    case eim_ImageType::StereoRGBByteImage:
    case eim_ImageType::StereoUVByteImage:
    case eim_ImageType::StereoSeqmLCByteImage:
    case eim_ImageType::StereoPyramidalByteImage:
      return *this = ert_make<eim_StereoImage>(typeA);
    default:
      throw ert_Error("eim_ImagePtr& eim_ImagePtr::create( eim_ImageType typeA ): unhandled type '%s'",
                      eim_string(typeA).c_str());
  }
}

esm_InStream& eim_ImagePtr::load(esm_InStream& inA) {
  if (!ebs_ClassId().peek(inA).isKindOf(eim_Image::staticClassId())) {
    throw ert_Error("esm_InStream& eim_ImagePtr::load( esm_InStream& inA ): unsupported file format");
  }
  ebs_ObjectRef image;
  image.read(inA);
  *this = image;
  return inA;
}
