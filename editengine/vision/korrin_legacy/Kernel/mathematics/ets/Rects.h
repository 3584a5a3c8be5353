#pragma once

#include <algorithm>

#include "mathematics/ets/Points.h"

class ets_Float2DAlt;
enum ets_AltType : int32;

// Rectangles with sides along the axes: regions of interest, boxes of detections, sections of images. In text
// vecMin = ( 0, 0 ) vecMax = ( 10, 10 ). vecMax is the first point outside a rectangle of pixels. A rectangle without
// width or height is empty.

template <class Self, class Vec>
class ets_TypedRect : public ebs_Object {
 public:
  using Type = decltype(Vec::x);

  ets_TypedRect() = default;
  ets_TypedRect(Type x1A, Type y1A, Type x2A, Type y2A) : vecMin(x1A, y1A), vecMax(x2A, y2A) {}
  ets_TypedRect(const Vec& vecMinA, const Vec& vecMaxA) : vecMin(vecMinA), vecMax(vecMaxA) {}

  void fields(ebs_Fields& fieldsA) override {
    ebs_Object::fields(fieldsA);
    fieldsA.text("vecMin = ").value(vecMin).text(" vecMax = ").value(vecMax).text(" ");
  }

  void set(Type x1A, Type y1A, Type x2A, Type y2A) {
    vecMin = {x1A, y1A};
    vecMax = {x2A, y2A};
  }

  Type width() const { return (vecMax - vecMin).x; }
  Type height() const { return (vecMax - vecMin).y; }
  double area() const { return double(width()) * height(); }
  bool isEmpty() const { return vecMin.x == vecMax.x || vecMin.y == vecMax.y; }

  void translate(const Vec& vecA) {
    vecMin += vecA;
    vecMax += vecA;
  }

  // The common part. Without one, an empty rectangle at the greater of the lower corners.
  Self operator&(const Self& rectA) const {
    const Vec min(std::max(vecMin.x, rectA.vecMin.x), std::max(vecMin.y, rectA.vecMin.y));
    const Vec max(std::min(vecMax.x, rectA.vecMax.x), std::min(vecMax.y, rectA.vecMax.y));
    return Self(min, Vec(std::max(min.x, max.x), std::max(min.y, max.y)));
  }

  Vec vecMin;
  Vec vecMax;

 protected:
  bool equals(const ebs_Object& objectA) const override {
    const Self* const other = dynamic_cast<const Self*>(&objectA);
    return other && vecMin == other->vecMin && vecMax == other->vecMax;
  }
};

class ets_FloatRect;

// Also takes an ets_FloatRect, whose corners are cut towards zero.
class ets_IntRect : public ets_TypedRect<ets_IntRect, ets_Int2DVec> {
  ebs_CLASS(ets_IntRect);
  using ets_TypedRect::ets_TypedRect;
  explicit ets_IntRect(const ets_FloatRect& rectA);

  // Becomes the rectangle of the pixels beside the corners.
  void import(const ets_FloatRect& rectA, ebs_FloatConvType convTypeA);
  bool inside(int32 xA, int32 yA) const { return vecMin.x <= xA && xA < vecMax.x && vecMin.y <= yA && yA < vecMax.y; }

 protected:
  bool convertFrom(const ebs_Object& objectA) override;
};

// Also takes an ets_IntRect.
class ets_FloatRect : public ets_TypedRect<ets_FloatRect, ets_Float2DVec> {
  ebs_CLASS(ets_FloatRect);
  using ets_TypedRect::ets_TypedRect;
  ets_FloatRect(const ets_IntRect& rectA) : ets_TypedRect(rectA.vecMin, rectA.vecMax) {}
  ets_FloatRect(const ets_Float2DVec& centerA, float widthA, float heightA) { setCenterSize(centerA, widthA, heightA); }

  void setCenterSize(const ets_Float2DVec& centerA, float widthA, float heightA);
  ets_Float2DVec center() const { return (vecMin + vecMax) * 0.5; }

  // Moves all sides outwards; with a negative margin inwards, but not past each other.
  void expand(float marginA);
  ets_FloatRect scaledAboutCenter(float factorA) const;
  // This rectangle as it lies in the section cropA after that was scaled to widthA x heightA.
  ets_FloatRect cropResized(const ets_IntRect& cropA, int32 widthA, int32 heightA) const;
  // Maps the two corners, which may change their order.
  void map(const ets_VectorMap2D& mapA);
  // The transform that carries this rectangle onto rectA: nothing, a shift, or a shift with one scale for both axes.
  // Throws for ets_TRANS_SCALE_XYZ and the types after ets_RIGID_MIRROR.
  ets_Float2DAlt alt(const ets_FloatRect& rectA, ets_AltType altTypeA) const;

 protected:
  bool convertFrom(const ebs_Object& objectA) override;
};

// A rectangle as an object in containers.
class ets_FloatRectObj : public ebs_Object {
  ebs_CLASS(ets_FloatRectObj);

  ets_FloatRectObj() = default;
  explicit ets_FloatRectObj(const ets_FloatRect& rectA) : rectE(rectA) {}

  void fields(ebs_Fields& fieldsA) override;

  ets_FloatRect rectE;
};

using ets_IntRectArr = ert_TmplArr<ets_IntRect>;
