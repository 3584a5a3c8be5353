#pragma once

#include <utility>
#include <vector>

#include "foundation/ert/Types.h"

// A list whose elements keep their addresses while others are added and removed. Indices are not checked, except by
// remove.
template <class Type>
class ert_TmplList {
 public:
  ert_TmplList() = default;
  ert_TmplList(const ert_TmplList& listA) { *this = listA; }
  ert_TmplList(ert_TmplList&&) noexcept = default;
  ert_TmplList& operator=(const ert_TmplList& listA) {
    if (this != &listA) {
      resize(listA.size());
      for (int32 i = 0; i < size(); ++i) (*this)[i] = listA[i];
    }
    return *this;
  }
  ert_TmplList& operator=(ert_TmplList&&) noexcept = default;

  int32 size() const { return static_cast<int32>(elementsE.size()); }
  Type& operator[](int32 indexA) { return *elementsE[indexA]; }
  const Type& operator[](int32 indexA) const { return *elementsE[indexA]; }

  // A new element in front of the one at indexA; at size() it is the last.
  Type& insert(int32 indexA, Type valueA = Type()) {
    return **elementsE.insert(elementsE.begin() + indexA, Owner(new Type(std::move(valueA))));
  }
  Type& append(Type valueA = Type()) { return insert(size(), std::move(valueA)); }

  // An index outside the list changes nothing.
  void remove(int32 indexA) {
    if (indexA >= 0 && indexA < size()) elementsE.erase(elementsE.begin() + indexA);
  }
  void removeLast() { remove(size() - 1); }
  void clear() { elementsE.clear(); }

  // Appends empty elements or removes the last ones.
  void resize(int32 sizeA) {
    while (size() > sizeA) removeLast();
    while (size() < sizeA) append();
  }

 private:
  // std::unique_ptr would do, but its header costs every file that knows a list a quarter of a second.
  class Owner {
   public:
    explicit Owner(Type* ptrA) : ptrE(ptrA) {}
    Owner(Owner&& ownerA) noexcept : ptrE(std::exchange(ownerA.ptrE, nullptr)) {}
    Owner& operator=(Owner&& ownerA) noexcept {
      std::swap(ptrE, ownerA.ptrE);
      return *this;
    }
    ~Owner() { delete ptrE; }
    Type& operator*() const { return *ptrE; }

   private:
    Type* ptrE;
  };

  std::vector<Owner> elementsE;
};
