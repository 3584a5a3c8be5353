#pragma once

#include <utility>

// A working value of an object: a flag, a buffer or a pointer that the object fills for itself. A copy of the object
// does not take it over, and an object that is assigned starts again with an empty one. So an object whose other
// members copy well needs no assignment of its own.
template <class Type>
class ert_Scratch {
 public:
  ert_Scratch() = default;
  ert_Scratch(const ert_Scratch&) {}
  ert_Scratch& operator=(const ert_Scratch&) {
    reset();
    return *this;
  }
  ert_Scratch& operator=(Type valueA) {
    valueE = std::move(valueA);
    return *this;
  }

  void reset() { valueE = Type(); }

  Type& operator*() { return valueE; }
  const Type& operator*() const { return valueE; }
  Type* operator->() { return &valueE; }
  const Type* operator->() const { return &valueE; }

 private:
  Type valueE{};
};
