#pragma once

#include <span>

#include "foundation/ert/Types.h"
#include "foundation/esm/InStream.h"
#include "foundation/esm/OutStream.h"

class ebs_Object;
class ebs_LibId;

// One entry of a library's class table: the identity of a class. Stored models name classes by it, so ids and names
// never change. A class id is the library's number x 4096 + the entry's index; index 0 stands for no class.
class ebs_ClassId {
 public:
  constexpr ebs_ClassId() = default;
  constexpr ebs_ClassId(uint32 idA, const char* nameA, const char* baseNameA)
      : idE(idA), nameE(nameA), baseNameE(baseNameA) {}

  uint32 id() const { return idE; }
  const char* name() const { return nameE; }
  const char* baseName() const { return baseNameE; }
  // Null without a base, or before the library is registered.
  const ebs_ClassId* base() const { return basePtrE; }
  const ebs_LibId* lib() const { return libPtrE; }

  bool operator==(const ebs_ClassId& cidA) const { return idE == cidA.idE; }
  // Whether this is the class or derives from it.
  bool isKindOf(const ebs_ClassId& cidA) const { return isKindOf(cidA.idE); }
  bool isKindOf(uint32 idA) const;

  void setNoClass() { *this = ebs_ClassId(0, "ebs_NoClass", nullptr); }
  // Becomes a copy of the registered entry; throws when there is none.
  ebs_ClassId& assign(uint32 idA);
  ebs_ClassId& assign(const char* nameA);

  // A new object of the class, from its library's factory. The caller adopts it: see ebs_ObjectPtr::create.
  ebs_Object* create() const;

  // Text: the name and a blank. Binary: byte 0, the io type as a byte, the id.
  esm_OutStream& write(esm_OutStream& outA) const;
  esm_InStream& read(esm_InStream& inA);
  // The class that the stream names next, which stays there; ebs_NoClass when it names none.
  ebs_ClassId& peek(esm_InStream& inA);

  // Registers this entry of a library's table.
  ebs_ClassId& init(const ebs_LibId* libIdPtrA, std::span<const ebs_ClassId> tableA);

 private:
  uint32 idE = 0;
  const char* nameE = nullptr;
  const char* baseNameE = nullptr;
  const ebs_ClassId* basePtrE = nullptr;
  const ebs_LibId* libPtrE = nullptr;
};

using ebs_CreateFPtr = ebs_Object* (*)(uint32 classIdA);

// The entry of a class in the tables, whether its library is registered or not.
const ebs_ClassId& ebs_tableEntry(const char* classNameA);
