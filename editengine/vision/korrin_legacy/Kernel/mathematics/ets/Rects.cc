#include "mathematics/ets/Rects.h"

#include "mathematics/ets/Alt.h"

ets_IntRect::ets_IntRect(const ets_FloatRect& rectA)
    : ets_TypedRect(ets_Int2DVec(rectA.vecMin), ets_Int2DVec(rectA.vecMax)) {}

void ets_IntRect::import(const ets_FloatRect& rectA, ebs_FloatConvType convTypeA) {
  vecMin.import(rectA.vecMin, convTypeA);
  vecMax.import(rectA.vecMax, convTypeA);
}

bool ets_IntRect::convertFrom(const ebs_Object& objectA) {
  const auto* const rect = dynamic_cast<const ets_FloatRect*>(&objectA);
  if (rect) *this = ets_IntRect(*rect);
  return rect;
}

bool ets_FloatRect::convertFrom(const ebs_Object& objectA) {
  const auto* const rect = dynamic_cast<const ets_IntRect*>(&objectA);
  if (rect) *this = ets_FloatRect(*rect);
  return rect;
}

void ets_FloatRect::setCenterSize(const ets_Float2DVec& centerA, float widthA, float heightA) {
  const ets_Double2DVec center = centerA, half(widthA * 0.5, heightA * 0.5);
  vecMin = ets_Float2DVec(center - half);
  vecMax = ets_Float2DVec(center + half);
}

void ets_FloatRect::expand(float marginA) {
  vecMax += {marginA, marginA};
  vecMin = {std::min(vecMin.x - marginA, vecMax.x), std::min(vecMin.y - marginA, vecMax.y)};
}

ets_FloatRect ets_FloatRect::scaledAboutCenter(float factorA) const {
  const ets_Float2DVec c = center();
  return {c + (vecMin - c) * factorA, c + (vecMax - c) * factorA};
}

ets_FloatRect ets_FloatRect::cropResized(const ets_IntRect& cropA, int32 widthA, int32 heightA) const {
  const double xFactor = double(widthA) / cropA.width();
  const double yFactor = double(heightA) / cropA.height();
  const auto mapped = [&](const ets_Double2DVec& vecA) {
    const ets_Double2DVec inside = vecA - cropA.vecMin;
    return ets_Float2DVec(inside.x * xFactor, inside.y * yFactor);
  };
  return {mapped(vecMin), mapped(vecMax)};
}

void ets_FloatRect::map(const ets_VectorMap2D& mapA) {
  vecMin = mapA.map(vecMin);
  vecMax = mapA.map(vecMax);
}

ets_Float2DAlt ets_FloatRect::alt(const ets_FloatRect& rectA, ets_AltType altTypeA) const {
  float scale = 1;
  switch (altTypeA) {
    case ets_IDENTITY:
      return {};
    case ets_TRANS:
      break;
    case ets_TRANS_SCALE:
    case ets_RIGID:
    case ets_LINEAR:
    case ets_RIGID_MIRROR:
      scale = (rectA.vecMax - rectA.vecMin).norm() / std::max((vecMax - vecMin).norm(), 1e-20);
      break;
    default:
      throw ert_Error(
          "ets_Float2DAlt ets_FloatRect::alt( const ets_FloatRect& rectA, ets_AltType altTypeA ) const: altType '%s' "
          "is not handled",
          ets_string(altTypeA).c_str());
  }
  return {ets_Float2DMat(scale, 0, 0, scale), rectA.center() - center() * scale};
}

void ets_FloatRectObj::fields(ebs_Fields& fieldsA) {
  ebs_Object::fields(fieldsA);
  fieldsA.value(rectE);
}
