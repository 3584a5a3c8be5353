#pragma once

#include <functional>

#include "foundation/ert/Error.h"
#include "foundation/ert/TmplArr.h"

// Heap sorts of the elements index1A to index2A, both included. Given an index array, they move its elements along with
// those of arrA, so that it records the permutation. Equal elements may change their order, always in the same way.

// Sorts so that afterA(b, a) is false for any a behind b. indicesA may be null.
template <class Type, class IndexType, class After>
void ebs_heapSort(Type* valuesA, IndexType* indicesA, int32 sizeA, After afterA) {
  const auto take = [&](int32 iA) { return std::pair(valuesA[iA], indicesA ? indicesA[iA] : IndexType()); };
  const auto put = [&](int32 iA, const std::pair<Type, IndexType>& elementA) {
    valuesA[iA] = elementA.first;
    if (indicesA) indicesA[iA] = elementA.second;
  };
  // Lets the element sink from place iA of the heap in the first nA places.
  const auto sift = [&](int32 iA, int32 nA, const std::pair<Type, IndexType>& elementA) {
    for (int32 child = 2 * iA + 1; child < nA; child = 2 * iA + 1) {
      if (child + 1 < nA && afterA(valuesA[child + 1], valuesA[child])) ++child;
      if (!afterA(valuesA[child], elementA.first)) break;
      put(iA, take(child));
      iA = child;
    }
    put(iA, elementA);
  };
  for (int32 i = (sizeA - 1) / 2; i >= 0; --i) sift(i, sizeA, take(i));
  for (int32 last = sizeA - 1; last > 0; --last) {
    const auto element = take(last);
    put(last, take(0));
    sift(0, last, element);
  }
}

template <class Type, class IndexType, class After>
void ebs_heapSort(const char* signatureA, ert_TmplArr<Type>& arrA, ert_TmplArr<IndexType>* indexArrPtrA, int32 index1A,
                  int32 index2A, After afterA) {
  if (index1A >= index2A) return;
  if (index1A < 0 || index2A >= arrA.size()) throw ert_RangeError("%s: index invalid or out of range", signatureA);
  if (indexArrPtrA && indexArrPtrA->size() != arrA.size()) {
    throw ert_RangeError("%s: arrA and indexArrA are different size", signatureA);
  }
  ebs_heapSort(arrA.data() + index1A, indexArrPtrA ? indexArrPtrA->data() + index1A : nullptr, index2A - index1A + 1,
               afterA);
}

template <class Type>
void ebs_heapSortAscend(ert_TmplArr<Type>& arrA, int32 index1A, int32 index2A) {
  ebs_heapSort<Type, int32>("void ebs_heapSortAscend( ert_TmplArr<Type>& arrA, int32 index1A, int32 index2A )", arrA,
                            nullptr, index1A, index2A, std::greater<>());
}

template <class Type>
void ebs_heapSortDescend(ert_TmplArr<Type>& arrA, int32 index1A, int32 index2A) {
  ebs_heapSort<Type, int32>("void ebs_heapSortDescend( ert_TmplArr<Type>& arrA, int32 index1A, int32 index2A )", arrA,
                            nullptr, index1A, index2A, std::less<>());
}

template <class Type, class IndexType>
void ebs_heapSortAscend(ert_TmplArr<Type>& arrA, ert_TmplArr<IndexType>& indexArrA, int32 index1A, int32 index2A) {
  ebs_heapSort(
      "void ebs_heapSortAscend( ert_TmplArr<Type>& arrA, ert_TmplArr<IndexType>& indexArrA, int32 index1A, int32 "
      "index2A )",
      arrA, &indexArrA, index1A, index2A, std::greater<>());
}

template <class Type, class IndexType>
void ebs_heapSortDescend(ert_TmplArr<Type>& arrA, ert_TmplArr<IndexType>& indexArrA, int32 index1A, int32 index2A) {
  ebs_heapSort(
      "void ebs_heapSortDescend( ert_TmplArr<Type>& arrA, ert_TmplArr<IndexType>& indexArrA, int32 index1A, int32 "
      "index2A )",
      arrA, &indexArrA, index1A, index2A, std::less<>());
}
