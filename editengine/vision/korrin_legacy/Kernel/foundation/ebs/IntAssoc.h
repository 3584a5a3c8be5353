#pragma once

#include <map>

#include "foundation/ebs/Fields.h"
#include "foundation/ebs/String.h"

// A bidirectional map: names and numbers that stand for each other, such as those of a face's landmarks. In text:
//   7 = "left eye"
//   1 = "right eye"
//   end_of_list
class ebs_IntAssoc : public ebs_Object {
  ebs_CLASS(ebs_IntAssoc, ":");

  void fields(ebs_Fields& fieldsA) override;
  void free() override;

  // Throws for an empty string, one with a line feed, and when the string or the key is there already.
  void add(const ebs_String& stringA, int32 keyA);
  // False, without changing the second argument, when there is none.
  bool findKey(const ebs_String& stringA, int32& keyA) const;
  bool findString(int32 keyA, ebs_String& stringA) const;
  // All keys by their strings, in the order of the strings.
  const std::map<ebs_String, int32>& keys() const { return keysE; }

 private:
  void readText(esm_InStream& inA);
  void readBinary(esm_InStream& inA);

  std::map<ebs_String, int32> keysE;
  std::map<int32, ebs_String> stringsE;
};
