/*
 * Stands in for a real drawing target in tests: drawBitmap stores its arguments in mutable fields,
 * as drawing is const, and the other drawing calls do nothing.
 */
#pragma once

#include "images/egr/Bitmap.h"
#include "images/egr/Graphics.h"

// For tests: keeps the last bitmap that was drawn, and where.
class egr_BitmapRecorder : public egr_Graphics {
 public:
  // A clone starts with its own record, so drawing through it does not show up here.
  ert_TmplPtr<egr_Graphics> clone() const override { return ert_make<egr_BitmapRecorder>(); }
  void color(uint8, uint8, uint8) override {}
  void drawLine(const ets_Int2DVec&, const ets_Int2DVec&) const override {}
  void drawMark(const ets_Int2DVec&, int32) const override {}
  void drawCircle(const ets_Int2DVec&, int32) const override {}
  void drawBitmap(const ets_IntRect& rectA, const egr_Bitmap& bitmapA, const ets_IntRect&) const override {
    rectE = rectA;
    bitmapE = bitmapA;
  }

  mutable ets_IntRect rectE;
  mutable egr_Bitmap bitmapE;
};
