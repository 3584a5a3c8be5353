#include "mathematics/ets/Points.h"

#include "mathematics/ets/Maps.h"
#include "mathematics/ets/Rects.h"

namespace {

// The beginning of an older text form, before its "size =".
void skipLabel(ebs_Fields& fieldsA, const char* labelA) {
  if (fieldsA.reading() && fieldsA.isText()) fieldsA.in().check(labelA);
}

}  // namespace

double ets_toWhole(float valueA, ebs_FloatConvType convTypeA) {
  switch (convTypeA) {
    case ebs_ROUND:
      return std::floor(valueA + 0.5);
    case ebs_FLOOR:
      return std::floor(valueA);
    case ebs_CEIL:
      return std::ceil(valueA);
  }
  throw ert_Error(
      "ets_Int2DVec& ets_Int2DVec::import( const ets_Float2DVec& float2DVecA, ebs_FloatConvType convTypeA ): unhandled "
      "conversion type");
}

void ets_Float3DVecArr::fields(ebs_Fields& fieldsA) {
  ets_ElementArr::fields(fieldsA);
  fieldsA.text("\n");
}

ets_Float2DVecArr::ets_Float2DVecArr(const ets_Float3DVecArr& arrA) : ets_ElementArr(arrA.size()) {
  std::transform(arrA.begin(), arrA.end(), begin(), [](const ets_Float3DVec& vecA) { return vecA.xy(); });
}

void ets_Float2DVecArr::setCropResized(const ets_Float2DVecArr& arrA, const ets_FloatRect& cropA, int32 widthA,
                                       int32 heightA) {
  const float xFactor = widthA / cropA.width();
  const float yFactor = heightA / cropA.height();
  *this = arrA;
  for (ets_Float2DVec& vec : *this) {
    vec -= cropA.vecMin;
    vec = {vec.x * xFactor, vec.y * yFactor};
  }
}

void ets_Float2DVecArr::map(const ets_VectorMap2D& mapA) {
  for (ets_Float2DVec& vec : *this) vec = mapA.map(vec);
}

void ets_Int2DVecArr::fields(ebs_Fields& fieldsA) {
  ebs_Object::fields(fieldsA);
  skipLabel(fieldsA, "Int2DVec array");
  fieldsA.array(*this);
}

void ets_Int3DVecArr::fields(ebs_Fields& fieldsA) {
  ebs_Object::fields(fieldsA);
  skipLabel(fieldsA, "Int3DVec array");
  fieldsA.array(*this);
}
