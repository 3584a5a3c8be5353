#include "foundation/ebs/EnumNames.h"

const char* ebs_EnumNames::name(int32 valueA) const {
  const int64 index = int64(valueA) - firstE;
  if (index < 0 || index >= int64(namesE.size())) {
    throw ert_Error("%s: invalid type number '%i'", nameSignatureE, valueA);
  }
  return namesE[index];
}

int32 ebs_EnumNames::value(const ebs_String& nameA) const {
  for (size_t i = 0; i < namesE.size(); ++i) {
    if (nameA == namesE[i]) return firstE + static_cast<int32>(i);
  }
  throw ert_Error("%s: invalid string '%s'", valueSignatureE, nameA.c_str());
}

esm_OutStream& ebs_EnumNames::write(esm_OutStream& outA, int32 valueA) const {
  return outA.isText() ? outA << name(valueA) : outA << valueA;
}

int32 ebs_EnumNames::readValue(esm_InStream& inA) const {
  if (inA.isText()) {
    inA.skipWhiteSpace();
    ebs_String word;
    word.readWord(inA);
    return value(word);
  }
  int32 number = 0;
  inA >> number;
  name(number);  // refuses what is no value
  return number;
}
