#include "mathematics/ets/Vectors.h"

#include "mathematics/ets/CompactVec.h"

template <class Self, class Arr>
Self& ets_TypedVec<Self, Arr>::add(const Self& vecA, Type signA, const char* operatorA) {
  if (vecA.size() == 0) return self();
  if (this->size() == 0) {
    self() = vecA;
    return signA < 0 ? self() *= signA : self();
  }
  if (vecA.size() != this->size()) {
    const char* const name = Self::staticClassId().name();
    throw ert_Error("%s& %s::operator%s( const %s& %sVecA ):\n%sVecA.sizeE (%i) != sizeE (%i)", name, name, operatorA,
                    name, Arr::kType, Arr::kType, vecA.size(), this->size());
  }
  std::transform(this->begin(), this->end(), vecA.begin(), this->begin(),
                 [signA](Type aA, Type bA) { return aA + signA * bA; });
  return self();
}

template <class Self, class Arr>
Self& ets_TypedVec<Self, Arr>::operator*=(Type factorA) {
  for (Type& element : *this) element *= factorA;
  return self();
}

template <class Self, class Arr>
void ets_TypedVec<Self, Arr>::normalize() {
  const Type length = std::sqrt(double(norm2()));
  if (length != 0) *this *= 1 / length;
}

template <class Self, class Arr>
Self ets_TypedVec<Self, Arr>::normalized() const {
  Self vec = self();
  vec.normalize();
  return vec;
}

template <class Self, class Arr>
Self ets_TypedVec<Self, Arr>::subVec(int32 sizeA, int32 offsetA) const {
  const int32 offset = std::clamp(offsetA, 0, this->size());
  Self vec(std::clamp(sizeA, 0, this->size() - offset));
  std::copy_n(this->begin() + offset, vec.size(), vec.begin());
  return vec;
}

template class ets_TypedVec<ets_FloatVec, ebs_FloatArr>;
template class ets_TypedVec<ets_DoubleVec, ebs_DoubleArr>;

namespace {

[[noreturn]] void refuseConversion(const ebs_ClassId& targetA, const ebs_Object& objectA) {
  const char* const name = targetA.name();
  throw ert_Error("%s& %s::operator=( const ebs_Object& objectA ): cannot convert class '%s&' into '%s&'", name, name,
                  objectA.classId().name(), name);
}

}  // namespace

bool ets_FloatVec::convertFrom(const ebs_Object& objectA) {
  if (importFrom<ebs_FloatArr, ets_DoubleVec, ets_ComplexVec, ets_AbsPhaseVec>(objectA)) return true;
  const auto* const compact = dynamic_cast<const ets_CompactVec*>(&objectA);
  if (!compact) refuseConversion(staticClassId(), objectA);
  *this = compact->expanded();
  return true;
}

bool ets_DoubleVec::convertFrom(const ebs_Object& objectA) {
  if (!importFrom<ets_FloatVec, ets_ComplexVec, ets_AbsPhaseVec>(objectA)) refuseConversion(staticClassId(), objectA);
  return true;
}
