#pragma once

#include "mathematics/ets/Rects.h"

class egr_Bitmap;

// Where images, graphs and point sets paint themselves for people to look at. The kernel has none: programs derive
// their own.
class egr_Graphics : public ebs_Object {
  ebs_ABSTRACT_CLASS(egr_Graphics);

  // Another one that draws on the same target, at first in the same colour.
  virtual ert_TmplPtr<egr_Graphics> clone() const = 0;
  virtual void color(uint8 redA, uint8 greenA, uint8 blueA) = 0;

  virtual void drawLine(const ets_Int2DVec& startA, const ets_Int2DVec& endA) const = 0;
  virtual void drawMark(const ets_Int2DVec& positionA, int32 sizeA) const = 0;
  virtual void drawCircle(const ets_Int2DVec& centerA, int32 radiusA) const = 0;
  // A section of a bitmap, scaled to the rectangle.
  virtual void drawBitmap(const ets_IntRect& rectA, const egr_Bitmap& bitmapA, const ets_IntRect& sectionA) const = 0;
};

// Assigning a pointer to an object of another class throws.
class egr_GraphicsPtr : public ert_TmplPtr<egr_Graphics> {
 public:
  using ert_TmplPtr<egr_Graphics>::ert_TmplPtr;
  egr_GraphicsPtr(const ert_TmplPtr<egr_Graphics>& ptrA) : ert_TmplPtr<egr_Graphics>(ptrA) {}

  egr_GraphicsPtr& operator=(const ebs_ObjectPtr& objectPtrA);
  egr_GraphicsPtr& operator=(const ert_TmplPtr<egr_Graphics>& ptrA) { return *this = egr_GraphicsPtr(ptrA); }
};
