#pragma once

#include <initializer_list>

#include "foundation/ebs/Object.h"
#include "foundation/ebs/Registry.h"

// The start-up of a library: first that of the libraries it needs, then its own registration. Each library has one, in
// its Library.cc, as a static variable of its <prefix>_initLib function, which makes it run once. A new class joins the
// list of those that can be created; the class tables have its id already.
//
//   ebs_Object* vde_create(uint32 classIdA) {
//     return ebs_createOneOf<vde_BoxParam, vde_DetInfo>("vde", classIdA);
//   }
//
//   void vde_initLib() { static const ebs_Library library("vde", vde_create, {vbs_initLib, epi_initLib}); }
class ebs_Library {
 public:
  ebs_Library(const char* prefixA, ebs_CreateFPtr createFPtrA, std::initializer_list<void (*)()> neededA);
};

// Throws the refusal of a library's factory.
[[noreturn]] void ebs_refuseToCreate(const char* prefixA, uint32 classIdA);

// The factory of a library whose creatable classes are listed.
template <class... Classes>
ebs_Object* ebs_createOneOf(const char* prefixA, uint32 classIdA) {
  ebs_Object* object = nullptr;
  const bool found = ((Classes::staticClassId().id() == classIdA && (object = new Classes, true)) || ...);
  if (!found) ebs_refuseToCreate(prefixA, classIdA);
  return object;
}

// Library Basic: needed by every other, directly or through them.
ebs_Object* ebs_create(uint32 classIdA);
void ebs_initLib();
