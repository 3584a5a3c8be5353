#pragma once

#include <atomic>
#include <span>

#include "foundation/ebs/ClassId.h"

// The registry knows the classes of every library that has been started, by id and by name. Libraries form branches: a
// class name begins with the branch's letter and the library's two (v + de + _Detector). The tables are constant data
// of this library; a library's start-up registers its table together with its factory (see Library.h). Start-ups may
// run on several threads at once; lookups take no lock.

using ebs_BranchType = uint32;  // a branch's number
using ebs_LibType = uint32;     // a library's number: branch x 1024 + index in the branch

class ebs_BranchId;

class ebs_LibId {
 public:
  constexpr ebs_LibId(ebs_LibType numberA, const char* nameA, const char* tagA)
      : numberE(numberA), nameE(nameA), tagE(tagA) {}

  ebs_LibType number() const { return numberE; }
  const char* name() const { return nameE; }
  const char* tag() const { return tagE; }
  const ebs_BranchId* branch() const { return branchPtrE; }
  ebs_CreateFPtr factory() const { return createFPtrE; }

  // The classes, by index; none before registration.
  std::span<const ebs_ClassId> classes() const;
  const ebs_ClassId& libId(const char* nameA) const;

  ebs_LibId& init(int32 sizeA, ebs_ClassId* classIdArrA, ebs_CreateFPtr createFPtrA, const ebs_BranchId* branchIdPtrA);

 private:
  ebs_LibType numberE;
  const char* nameE;
  const char* tagE;
  std::span<ebs_ClassId> classesE;
  ebs_CreateFPtr createFPtrE = nullptr;
  const ebs_BranchId* branchPtrE = nullptr;
  std::atomic<bool> registeredE = false;
};

class ebs_BranchId {
 public:
  constexpr ebs_BranchId(ebs_BranchType numberA, const char* nameA, const char* tagA)
      : numberE(numberA), nameE(nameA), tagE(tagA) {}

  ebs_BranchType number() const { return numberE; }
  const char* name() const { return nameE; }
  const char* tag() const { return tagE; }

  std::span<const ebs_LibId> libs() const;
  const ebs_LibId& libId(const char* tagA) const;
  // Null when there is none.
  const ebs_LibId* find(const char* tagA) const;

  ebs_BranchId& init(int32 sizeA, const ebs_LibId* libIdArrA);

 private:
  ebs_BranchType numberE;
  const char* nameE;
  const char* tagE;
  std::span<const ebs_LibId> libsE;
  std::atomic<bool> registeredE = false;
};

// Null when none has the name.
const ebs_ClassId* ebs_findIn(std::span<const ebs_ClassId> classesA, const char* nameA);

// The registered class of this name; throws when there is none.
const ebs_ClassId& ebs_classId(const char* classNameA);
bool ebs_findClassId(const char* classNameA, uint32* classIdA);

// ebs_classEntry looks nothing up: only for ids that ebs_validClassId accepts.
bool ebs_validClassId(uint32 classIdA);
const ebs_ClassId& ebs_classEntry(uint32 classIdA);

void ebs_registerBranch(ebs_BranchType branchTypeA, const ebs_LibId* libIdArrA, uint32 sizeA);
void ebs_registerLib(ebs_LibType libTypeA, ebs_ClassId* classIdArrA, int32 sizeA, ebs_CreateFPtr createFPtrA);
void vbs_registerLib(ebs_LibType libTypeA, ebs_ClassId* classIdArrA, int32 sizeA, ebs_CreateFPtr createFPtrA);
