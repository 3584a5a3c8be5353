#pragma once

#include "images/eim/Image.h"

// A counting pointer to an image of any class. Assigning a pointer to an object that is no image throws.
class eim_ImagePtr : public ert_TmplPtr<eim_Image> {
 public:
  using ert_TmplPtr<eim_Image>::ert_TmplPtr;
  eim_ImagePtr(const ert_TmplPtr<eim_Image>& ptrA) : ert_TmplPtr<eim_Image>(ptrA) {}

  eim_ImagePtr& operator=(const ebs_ObjectPtr& objectPtrA);
  template <std::derived_from<eim_Image> Image>
  eim_ImagePtr& operator=(const ert_TmplPtr<Image>& ptrA) {
    return *this = eim_ImagePtr(ptrA);
  }

  // Holds a new, empty image.
  eim_ImagePtr& create(const ebs_ClassId& classIdA);
  eim_ImagePtr& create(eim_ImageType typeA);
  // Holds the image that the stream contains.
  esm_InStream& load(esm_InStream& inA);
};
