#pragma once

#include "foundation/ert/Types.h"

// The reference count of an object that ert_TmplPtr holds. It starts at 1 for the object's maker, who hands it over
// with ert_TmplPtr::adopt. Copying an object copies no count. An object and its pointers belong to one thread at a
// time.
class ert_RefCounter {
 public:
  ert_RefCounter() = default;
  ert_RefCounter(const ert_RefCounter&) {}
  ert_RefCounter& operator=(const ert_RefCounter&) { return *this; }
  virtual ~ert_RefCounter() = default;

  int32 refCount() const { return countE; }
  void addRef() { ++countE; }
  // Deletes the object with its last reference.
  void releaseRef() {
    if (--countE == 0) delete this;
  }

 private:
  int32 countE = 1;
};
