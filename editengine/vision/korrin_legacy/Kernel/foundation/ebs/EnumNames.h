#pragma once

#include <initializer_list>
#include <vector>

#include "foundation/ebs/String.h"

// The names of an enumeration whose values count up from the first. Text streams hold the name, binary ones the number
// in 32 bits. Beside the enumeration stand its functions, so that it can be a field of objects:
//
//   const ebs_EnumNames& altTypes() {
//     static const ebs_EnumNames names(ets_IDENTITY, {"ets_IDENTITY", "ets_TRANS"},
//                                      "ebs_String ets_string( ets_AltType altTypeA )",
//                                      "ets_AltType ets_altType( ebs_String stringA )");
//     return names;
//   }
//   ebs_String ets_string(ets_AltType altTypeA) { return altTypes().name(altTypeA); }
//   ets_AltType ets_altType(const ebs_String& stringA) { return ets_AltType(altTypes().value(stringA)); }
//   esm_OutStream& operator<<(esm_OutStream& outA, ets_AltType typeA) { return altTypes().write(outA, typeA); }
//   esm_InStream& operator>>(esm_InStream& inA, ets_AltType& typeA) { return altTypes().read(inA, typeA); }
class ebs_EnumNames {
 public:
  // The signatures of the functions, as their messages show them.
  ebs_EnumNames(int32 firstA, std::initializer_list<const char*> namesA, const char* nameSignatureA,
                const char* valueSignatureA)
      : firstE(firstA), namesE(namesA), nameSignatureE(nameSignatureA), valueSignatureE(valueSignatureA) {}

  // Both throw when there is no such value.
  const char* name(int32 valueA) const;
  int32 value(const ebs_String& nameA) const;

  esm_OutStream& write(esm_OutStream& outA, int32 valueA) const;
  template <class Enum>
  esm_InStream& read(esm_InStream& inA, Enum& valueA) const {
    valueA = Enum(readValue(inA));
    return inA;
  }

 private:
  int32 readValue(esm_InStream& inA) const;

  int32 firstE;
  std::vector<const char*> namesE;
  const char* nameSignatureE;
  const char* valueSignatureE;
};
