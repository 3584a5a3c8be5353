#include "foundation/ebs/Arrays.h"

#include <cmath>
#include <numeric>

namespace {

int32 wrappingSum(const auto& arrA) { return static_cast<int32>(std::accumulate(arrA.begin(), arrA.end(), uint32(0))); }

template <class Condition>
ebs_IntArr indicesWhere(const ebs_IntArr& arrA, Condition conditionA) {
  ebs_IntArr indices;
  for (int32 i = 0; i < arrA.size(); ++i) {
    if (conditionA(arrA[i])) indices.append(i);
  }
  return indices;
}

// Whether the object is an array of this class with equal elements.
template <class Arr>
bool equalElements(const Arr& arrA, const ebs_Object& objectA) {
  const auto* const other = dynamic_cast<const Arr*>(&objectA);
  return other && arrA.isEqual(*other);
}

}  // namespace

int32 ebs_ShortArr::sum() const { return warnEmpty("int32", "sum") ? 0 : wrappingSum(*this); }

float ebs_FloatArr::sum() const { return static_cast<float>(std::accumulate(begin(), end(), 0.0)); }

float ebs_FloatArr::mean() const { return warnEmpty("float", "mean") ? 0 : sum() / static_cast<float>(size()); }

float ebs_FloatArr::percentile(float fractionA) const {
  constexpr char kSignature[] = "float ebs_FloatArr::percentile( float fractionA ) const";
  if (size() == 0) throw ert_Error("%s: size %d is too small", kSignature, size());
  if (!(fractionA >= 0 && fractionA <= 1)) {
    throw ert_RangeError("%s: fractionA ( %f ) is out of range [0, 1]", kSignature, fractionA);
  }
  ebs_FloatArr sorted = *this;
  sorted.sortAscend();
  return sorted[ebs_toInt32(std::ceil(fractionA * static_cast<float>(size() - 1)))];
}

double ebs_DoubleArr::sum() const { return warnEmpty("float", "sum") ? 0 : std::accumulate(begin(), end(), 0.0); }

bool ebs_DoubleArr::convertFrom(const ebs_Object& objectA) {
  return importFrom<ebs_FloatArr, ebs_ByteArr, ebs_IntArr, ebs_ComplexArr, ebs_AbsPhaseArr>(objectA);
}

bool ebs_Int64Arr::convertFrom(const ebs_Object& objectA) { return importFrom<ebs_IntArr>(objectA); }

bool ebs_Int64Arr::equals(const ebs_Object& objectA) const { return equalElements(*this, objectA); }

int32 ebs_IntArr::sum() const { return wrappingSum(*this); }

void ebs_IntArr::setIndexSequence(int32 orderA) {
  if (orderA == ebs_ASCEND) std::iota(begin(), end(), 0);
  if (orderA == ebs_DESCEND) std::iota(std::reverse_iterator(end()), std::reverse_iterator(begin()), 0);
}

void ebs_IntArr::setRange(int32 aA, int32 bA) {
  const int64 count = std::abs(int64(bA) - aA) + 1;
  size(static_cast<int32>(std::min<int64>(count, INT32_MAX)));  // which no memory holds
  for (int32 i = 0; i < size(); ++i) (*this)[i] = bA >= aA ? aA + i : aA - i;
}

int32 ebs_IntArr::sortedIndex(int32 valueA) const {
  if (size() == 0) return 0;
  const bool ascending = (*this)[size() - 1] >= (*this)[0];
  const auto before = [ascending](int32 aA, int32 bA) { return ascending ? aA < bA : aA > bA; };
  const int32* const behind = std::upper_bound(begin(), end(), valueA, before);
  const bool found = behind > begin() && behind[-1] == valueA;
  return static_cast<int32>(behind - begin()) - found;
}

ebs_IntArr ebs_IntArr::indexArrGreater(int32 thresholdA) const {
  return indicesWhere(*this, [thresholdA](int32 valueA) { return valueA > thresholdA; });
}

ebs_IntArr ebs_IntArr::indexArrSmaller(int32 thresholdA) const {
  return indicesWhere(*this, [thresholdA](int32 valueA) { return valueA < thresholdA; });
}

ebs_IntArr ebs_IntArr::indexArrGreaterEqual(int32 thresholdA) const {
  return indicesWhere(*this, [thresholdA](int32 valueA) { return valueA >= thresholdA; });
}

ebs_IntArr& ebs_IntArr::select(const ebs_IntArr& arrA, const ebs_IntArr& indexArrA) {
  ebs_IntArr selected(indexArrA.size());
  std::transform(indexArrA.begin(), indexArrA.end(), selected.begin(), [&arrA](int32 indexA) { return arrA[indexA]; });
  return *this = std::move(selected);
}

ebs_IntArr& ebs_IntArr::subArr(const ebs_IntArr& intArrA, int32 positionA, int32 lengthA) {
  if (positionA < 0 || lengthA < 0) {
    throw ert_Error(
        "ebs_IntArr& ebs_IntArr::subArr( const ebs_IntArr& intArrA, int32 positionA, int32 lengthA ): positionA = %i "
        "or "
        "lengthA = %i is smaller 0",
        positionA, lengthA);
  }
  const int32 first = std::min(positionA, intArrA.size());
  ebs_IntArr part(std::min(lengthA, intArrA.size() - first));
  std::copy_n(intArrA.begin() + first, part.size(), part.begin());
  return *this = std::move(part);
}

bool ebs_IntArr::convertFrom(const ebs_Object& objectA) {
  return importFrom<ebs_Int64Arr, ebs_FloatArr, ebs_DoubleArr, ebs_ByteArr, ebs_ComplexArr, ebs_AbsPhaseArr>(objectA);
}

bool ebs_IntArr::equals(const ebs_Object& objectA) const { return equalElements(*this, objectA); }

ebs_IntArr ebs_intersection(const ebs_IntArr& arr1A, const ebs_IntArr& arr2A) {
  ebs_IntArr sorted = arr2A, common;
  sorted.sortAscend();
  for (const int32 value : arr1A) {
    if (std::binary_search(sorted.begin(), sorted.end(), value)) common.append(value);
  }
  return common;
}

void ebs_FloatArrArr::fields(ebs_Fields& fieldsA) {
  ebs_Object::fields(fieldsA);
  fieldsA.array(*this, " (\n", ", \n");
}
