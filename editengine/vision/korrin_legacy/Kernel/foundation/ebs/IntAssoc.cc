#include "foundation/ebs/IntAssoc.h"

void ebs_IntAssoc::free() {
  keysE.clear();
  stringsE.clear();
}

void ebs_IntAssoc::add(const ebs_String& stringA, int32 keyA) {
  constexpr char kSignature[] = "void ebs_IntAssoc::add( const ebs_String& stringA, int32 keyA )";
  if (stringA.length() == 0) throw ert_Error("%s: string is empty", kSignature);
  // Binary streams end the string there.
  if (stringA.find("\n")) throw ert_Error("%s: string contains a line feed", kSignature);
  if (keysE.contains(stringA)) throw ert_Error("%s: stringA already contained", kSignature);
  if (stringsE.contains(keyA)) throw ert_Error("%s: keyA already contained", kSignature);
  keysE.emplace(stringA, keyA);
  stringsE.emplace(keyA, stringA);
}

bool ebs_IntAssoc::findKey(const ebs_String& stringA, int32& keyA) const {
  const auto found = keysE.find(stringA);
  if (found == keysE.end()) return false;
  keyA = found->second;
  return true;
}

bool ebs_IntAssoc::findString(int32 keyA, ebs_String& stringA) const {
  const auto found = stringsE.find(keyA);
  if (found == stringsE.end()) return false;
  stringA = found->second;
  return true;
}

void ebs_IntAssoc::fields(ebs_Fields& fieldsA) {
  ebs_Object::fields(fieldsA);
  if (fieldsA.reading()) {
    free();
    fieldsA.isText() ? readText(fieldsA.in()) : readBinary(fieldsA.in());
    return;
  }
  esm_OutStream& out = fieldsA.out();
  if (fieldsA.isText()) {
    out << "\n";
    for (const auto& [string, key] : keysE) out << key << " = " << string << "\n";
    out << "end_of_list\n";
  } else {
    out << static_cast<int32>(keysE.size());
    for (const auto& [string, key] : keysE) string.writePlain(out) << "\n" << key;
  }
}

void ebs_IntAssoc::readBinary(esm_InStream& inA) {
  for (int32 count = inA.readCount(5); count > 0; --count) {
    ebs_String string;
    int32 key = 0;
    string.readLine(inA);
    inA >> key;
    add(string, key);
  }
}

// 7 = "left eye", or 7 = left eye, where the first string decides for all.
void ebs_IntAssoc::readText(esm_InStream& inA) {
  const bool counted = inA.check("numberOfAssocs =");
  bool quoted = false;
  int32 count = counted ? inA.readCount() : 0;
  while (counted ? count-- > 0 : !inA.check("end_of_list")) {
    int32 key = 0;
    inA >> key;
    inA.expect("=");
    inA.skipWhiteSpace();
    if (!counted && keysE.empty()) quoted = inA.peek() == '"';
    ebs_String string;
    if (quoted) {
      inA >> string;
    } else {
      string.readLine(inA);
    }
    add(string, key);
  }
}
