#pragma once

#include <algorithm>
#include <initializer_list>
#include <type_traits>

#include "foundation/ebs/Fields.h"
#include "foundation/ebs/HeapSort.h"
#include "foundation/ebs/Math.h"
#include "foundation/ebs/Number.h"
#include "foundation/ebs/Values.h"

// Arrays that are kernel objects. Every model holds its numeric tables in them; vectors and matrices derive from them.
//   text    size = 3 ( 1, 2, 3 )
//   binary  the size, then the elements

enum ebs_Order : int32 { ebs_ASCEND = 0, ebs_DESCEND = 1 };

// A number in another type; towards zero for integers.
template <class Target, class Source>
Target ebs_toNumber(Source valueA) {
  if constexpr (std::is_integral_v<Target> && std::is_floating_point_v<Source>) {
    return ebs_toInteger<Target>(valueA);
  } else {
    return static_cast<Target>(valueA);
  }
}

// What the arrays have in common, beside all that ert_TmplArr offers. Self is the array's own class.
template <class Self, class Type>
class ebs_TypedArr : public ebs_Object, public ert_TmplArr<Type> {
  using Base = ert_TmplArr<Type>;

 public:
  // So that the standard library and test matchers take it for a container.
  using value_type = Type;
  using iterator = Type*;
  using const_iterator = const Type*;

  ebs_TypedArr() = default;
  explicit ebs_TypedArr(int32 sizeA) : Base(sizeA) {}
  ebs_TypedArr(std::initializer_list<Type> valuesA) : Base(static_cast<int32>(valuesA.size())) {
    std::copy(valuesA.begin(), valuesA.end(), begin());
  }

  using Base::append;
  using Base::begin;
  using Base::end;
  using Base::size;

  void fields(ebs_Fields& fieldsA) override {
    ebs_Object::fields(fieldsA);
    fieldsA.array(*this);
  }
  void free() override { this->clear(); }

  void fill(const Type& valueA) { std::fill(begin(), end(), valueA); }
  // Takes the elements of an array of another type: of complex numbers the magnitudes, towards zero for integers.
  template <class Source>
  void import(const ert_TmplArr<Source>& arrA);
  // All elements of another array, which may be this one.
  void append(const Base& arrA) {
    for (int32 i = 0, count = arrA.size(); i < count; ++i) append(arrA[i]);
  }

  int32 count(const Type& valueA) const { return static_cast<int32>(std::count(begin(), end(), valueA)); }
  int32 countGreater(Type valueA) const {
    return static_cast<int32>(std::count_if(begin(), end(), [valueA](Type element) { return element > valueA; }));
  }
  int32 countSmaller(Type valueA) const {
    return static_cast<int32>(std::count_if(begin(), end(), [valueA](Type element) { return element < valueA; }));
  }
  // The first position of the value; size() when it is not there.
  int32 index(const Type& valueA) const { return static_cast<int32>(std::find(begin(), end(), valueA) - begin()); }
  bool contains(const Type& valueA) const { return index(valueA) < size(); }
  void replace(Type oldA, Type newA) { std::replace(begin(), end(), oldA, newA); }

  // The smallest and the greatest element and their first positions. Of an empty array 0, with a warning.
  Type min() const { return warnEmpty(kType, "min") ? Type() : *std::min_element(begin(), end()); }
  Type max() const { return warnEmpty(kType, "max") ? Type() : *std::max_element(begin(), end()); }
  int32 minIndex() const {
    return warnEmpty("int32", "minIndex") ? 0 : static_cast<int32>(std::min_element(begin(), end()) - begin());
  }
  int32 maxIndex() const {
    return warnEmpty("int32", "maxIndex") ? 0 : static_cast<int32>(std::max_element(begin(), end()) - begin());
  }

  // Whether the sizes are equal and all elements almost so.
  bool isApproxEqual(const Base& arrA) const {
    return std::equal(begin(), end(), arrA.begin(), arrA.end(),
                      [](Type aA, Type bA) { return ebs_almostEqual(aA, bA); });
  }

  void sortAscend() { ebs_heapSortAscend(*this, 0, size() - 1); }
  // Becomes a sorted copy.
  void assignSorted(const Base& arrA, int32 orderA) {
    Base::operator=(arrA);
    if (orderA == ebs_ASCEND) ebs_heapSortAscend(*this, 0, size() - 1);
    if (orderA == ebs_DESCEND) ebs_heapSortDescend(*this, 0, size() - 1);
  }

  // Objects of most array classes are equal when their classes are. That is never what two arrays are asked for: use
  // isEqual for the elements.
  friend bool operator==(const Self&,
                         const Self&) requires(!std::is_same_v<Type, int32> && !std::is_same_v<Type, int64>) = delete;

 protected:
  static constexpr const char* kType = std::is_same_v<Type, float>    ? "float"
                                       : std::is_same_v<Type, double> ? "double"
                                                                      : "int32";

  // Whether the array is empty, which then gives a warning.
  bool warnEmpty(const char* typeA, const char* functionA) const {
    if (size() == 0) ert_warning("%s %s::%s() const: array is empty", typeA, Self::staticClassId().name(), functionA);
    return size() == 0;
  }

  // Takes the elements of the object when it is one of the given arrays.
  template <class... Sources>
  bool importFrom(const ebs_Object& objectA) {
    const auto importOne = [this](const auto* sourceA) {
      if (sourceA) import(*sourceA);
      return sourceA != nullptr;
    };
    return (importOne(dynamic_cast<const Sources*>(&objectA)) || ...);
  }
};

class ebs_AbsPhaseArr : public ebs_TypedArr<ebs_AbsPhaseArr, ebs_AbsPhase> {
  ebs_CLASS(ebs_AbsPhaseArr);
  using ebs_TypedArr::ebs_TypedArr;
};

class ebs_BoolArr : public ebs_TypedArr<ebs_BoolArr, bool> {
  ebs_CLASS(ebs_BoolArr);
  using ebs_TypedArr::ebs_TypedArr;
};

class ebs_ByteArr : public ebs_TypedArr<ebs_ByteArr, uint8> {
  ebs_CLASS(ebs_ByteArr);
  using ebs_TypedArr::ebs_TypedArr;
};

class ebs_ComplexArr : public ebs_TypedArr<ebs_ComplexArr, ebs_Complex> {
  ebs_CLASS(ebs_ComplexArr);
  using ebs_TypedArr::ebs_TypedArr;
};

class ebs_ShortArr : public ebs_TypedArr<ebs_ShortArr, int16> {
  ebs_CLASS(ebs_ShortArr);
  using ebs_TypedArr::ebs_TypedArr;

  // Wraps. Of an empty array 0, with a warning.
  int32 sum() const;
};

class ebs_FloatArr : public ebs_TypedArr<ebs_FloatArr, float> {
  ebs_CLASS(ebs_FloatArr);
  using ebs_TypedArr::ebs_TypedArr;
  explicit ebs_FloatArr(const ebs_Object& objectA) { *this = objectA; }

  // Added in double.
  float sum() const;
  // Of an empty array 0, with a warning.
  float mean() const;
  // The element that would stand at this fraction, from 0 to 1, of the sorted array, rounded up to the next one.
  float percentile(float fractionA) const;
};

// Also takes the values of any float, byte, int, complex or AbsPhase array.
class ebs_DoubleArr : public ebs_TypedArr<ebs_DoubleArr, double> {
  ebs_CLASS(ebs_DoubleArr);
  using ebs_TypedArr::ebs_TypedArr;

  // Of an empty array 0, with a warning.
  double sum() const;

 protected:
  bool convertFrom(const ebs_Object& objectA) override;
};

// Also takes the values of an int array.
class ebs_Int64Arr : public ebs_TypedArr<ebs_Int64Arr, int64> {
  ebs_CLASS(ebs_Int64Arr);
  using ebs_TypedArr::ebs_TypedArr;

 protected:
  bool convertFrom(const ebs_Object& objectA) override;
  bool equals(const ebs_Object& objectA) const override;
};

// Also takes the values of any other array of numbers, except short ones.
class ebs_IntArr : public ebs_TypedArr<ebs_IntArr, int32> {
  ebs_CLASS(ebs_IntArr);
  using ebs_TypedArr::ebs_TypedArr;
  explicit ebs_IntArr(const ebs_Object& objectA) { *this = objectA; }

  // Wraps.
  int32 sum() const;

  // 0, 1, ... size() - 1, or downwards.
  void setIndexSequence(int32 orderA = ebs_ASCEND);
  // All integers from aA to bA, both included, up or down.
  void setRange(int32 aA, int32 bA);

  // In an array sorted either way: the position of the value, or where it would have to be inserted.
  int32 sortedIndex(int32 valueA) const;

  // The positions, in ascending order, of the elements beyond the threshold.
  ebs_IntArr indexArrGreater(int32 thresholdA) const;
  ebs_IntArr indexArrSmaller(int32 thresholdA) const;
  ebs_IntArr indexArrGreaterEqual(int32 thresholdA) const;

  // Becomes the elements of arrA, which may be this array, at the given positions.
  ebs_IntArr& select(const ebs_IntArr& arrA, const ebs_IntArr& indexArrA);
  // Becomes at most lengthA elements of intArrA, which may be this array, from positionA on.
  ebs_IntArr& subArr(const ebs_IntArr& intArrA, int32 positionA, int32 lengthA);

 protected:
  bool convertFrom(const ebs_Object& objectA) override;
  bool equals(const ebs_Object& objectA) const override;
};

// The elements of arr1A that also occur in arr2A.
ebs_IntArr ebs_intersection(const ebs_IntArr& arr1A, const ebs_IntArr& arr2A);

// The positions of the elements in sorted order; equal elements stand in no particular order. The sorted elements
// themselves go to sortedPtrA, when given.
template <class Type>
ebs_IntArr ebs_sortIndex(const ert_TmplArr<Type>& arrA, int32 orderA, ert_TmplArr<Type>* sortedPtrA = nullptr) {
  ert_TmplArr<Type> sorted = arrA;
  ebs_IntArr indices(arrA.size());
  indices.setIndexSequence();
  if (orderA == ebs_ASCEND) ebs_heapSortAscend(sorted, indices, 0, sorted.size() - 1);
  if (orderA == ebs_DESCEND) ebs_heapSortDescend(sorted, indices, 0, sorted.size() - 1);
  if (sortedPtrA) *sortedPtrA = std::move(sorted);
  return indices;
}

// Arrays of independent arrays. Their elements are written as whole objects.
class ebs_FloatArrArr : public ebs_TypedArr<ebs_FloatArrArr, ebs_FloatArr> {
  ebs_CLASS(ebs_FloatArrArr);
  using ebs_TypedArr::ebs_TypedArr;

  void fields(ebs_Fields& fieldsA) override;
};

class ebs_FloatArrArrArr : public ebs_TypedArr<ebs_FloatArrArrArr, ebs_FloatArrArr> {
  ebs_CLASS(ebs_FloatArrArrArr);
  using ebs_TypedArr::ebs_TypedArr;
};

using ebs_IntArrArr = ert_TmplArr<ebs_IntArr>;

template <class Self, class Type>
template <class Source>
void ebs_TypedArr<Self, Type>::import(const ert_TmplArr<Source>& arrA) {
  size(arrA.size());
  std::transform(arrA.begin(), arrA.end(), begin(), [](const Source& sourceA) {
    if constexpr (std::is_same_v<Source, ebs_Complex>) {
      return ebs_toNumber<Type>(sourceA.abs());
    } else if constexpr (std::is_same_v<Source, ebs_AbsPhase>) {
      return ebs_toNumber<Type>(sourceA.absE);
    } else {
      return ebs_toNumber<Type>(sourceA);
    }
  });
}
