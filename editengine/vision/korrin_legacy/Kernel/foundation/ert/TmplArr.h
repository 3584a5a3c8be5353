#pragma once

#include <algorithm>
#include <new>
#include <type_traits>
#include <utility>

#include "foundation/ert/Error.h"

// A growable array. Its block only grows, so that shrinking and growing again within the block costs nothing and brings
// the old elements back; with exactSize the block always has the array's size. Indices are not checked.
template <class Type>
class ert_TmplArr {
 public:
  ert_TmplArr() = default;
  explicit ert_TmplArr(int32 sizeA) { size(sizeA); }
  ert_TmplArr(const ert_TmplArr& arrA) { *this = arrA; }
  ert_TmplArr(ert_TmplArr&& arrA) noexcept { swap(arrA); }
  ~ert_TmplArr() { clear(); }

  ert_TmplArr& operator=(const ert_TmplArr& arrA) {
    if (this != &arrA) {
      size(arrA.sizeE);
      std::copy(arrA.begin(), arrA.end(), begin());
    }
    return *this;
  }
  ert_TmplArr& operator=(ert_TmplArr&& arrA) noexcept {
    swap(arrA);
    return *this;
  }

  int32 size() const { return sizeE; }
  // Throws an ert_Error when there is no memory; with keepA the array is then as it was, otherwise empty.
  void size(int32 sizeA, bool keepA = false);

  // Drops the elements and the block.
  void clear() {
    if (ownsDataE) delete[] dataPtrE;
    dataPtrE = nullptr;
    sizeE = allocatedSizeE = 0;
    ownsDataE = false;
  }

  // A new last element: empty, or a copy of valueA. The block doubles when it is full.
  Type& append() {
    if (!exactSizeE && sizeE == allocatedSizeE) {
      const int32 oldSize = sizeE;
      size(std::max(2 * oldSize, 1), true);
      sizeE = oldSize;
    }
    size(sizeE + 1, true);
    return dataPtrE[sizeE - 1] = Type();
  }
  void append(const Type& valueA) {
    Type value = valueA;  // valueA may lie in this array's own block
    append() = std::move(value);
  }

  // Uses the elements of another owner, who keeps them for as long as this array does.
  void refer(Type* dataA, int32 sizeA) {
    clear();
    dataPtrE = dataA;
    sizeE = allocatedSizeE = sizeA;
  }

  bool isEqual(const ert_TmplArr& arrA) const { return std::equal(begin(), end(), arrA.begin(), arrA.end()); }

  Type& operator[](int32 indexA) { return dataPtrE[indexA]; }
  const Type& operator[](int32 indexA) const { return dataPtrE[indexA]; }
  Type* data() { return dataPtrE; }
  const Type* data() const { return dataPtrE; }
  Type* begin() { return dataPtrE; }
  const Type* begin() const { return dataPtrE; }
  Type* end() { return dataPtrE + sizeE; }
  const Type* end() const { return dataPtrE + sizeE; }

  int32 allocatedSize() const { return allocatedSizeE; }
  bool ownsData() const { return ownsDataE; }
  bool exactSize() const { return exactSizeE; }
  void exactSize(bool exactSizeA) { exactSizeE = exactSizeA; }

  void swap(ert_TmplArr& arrA) noexcept {
    std::swap(dataPtrE, arrA.dataPtrE);
    std::swap(sizeE, arrA.sizeE);
    std::swap(allocatedSizeE, arrA.allocatedSizeE);
    std::swap(exactSizeE, arrA.exactSizeE);
    std::swap(ownsDataE, arrA.ownsDataE);
  }

 private:
  static Type* allocate(int32 sizeA);

  Type* dataPtrE = nullptr;
  int32 sizeE = 0;
  int32 allocatedSizeE = 0;
  bool exactSizeE = false;
  bool ownsDataE = false;
};

template <class Type>
void ert_TmplArr<Type>::size(int32 sizeA, bool keepA) {
  sizeA = std::max(sizeA, 0);
  if (sizeA == allocatedSizeE || (sizeA < allocatedSizeE && !exactSizeE)) {
    sizeE = sizeA;
    return;
  }
  if (!keepA) clear();
  Type* const block = allocate(sizeA);
  Type* const kept = begin() + std::min(sizeE, sizeA);
  if (ownsDataE) {
    std::move(begin(), kept, block);
  } else {
    std::copy(begin(), kept, block);
  }
  clear();
  dataPtrE = block;
  sizeE = allocatedSizeE = sizeA;
  ownsDataE = true;
}

template <class Type>
Type* ert_TmplArr<Type>::allocate(int32 sizeA) {
  if (sizeA == 0) return nullptr;
  const bool fits = int64(sizeA) * int64(sizeof(Type)) <= INT32_MAX;
  Type* const block = fits ? new (std::nothrow) Type[sizeA]() : nullptr;
  if (!block) {
    throw ert_Error("%s:\nFailed to allocate %i units of %i bytes\n", "void ert_TmplArr<Type>::size( int32 sizeA )",
                    sizeA, int32(sizeof(Type)));
  }
  return block;
}
