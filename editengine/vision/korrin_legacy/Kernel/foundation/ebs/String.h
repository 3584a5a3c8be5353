#pragma once

#include <algorithm>

#include "foundation/ebs/Object.h"
#include "foundation/ert/RefCounter.h"
#include "foundation/ert/String.h"
#include "foundation/ert/TmplArr.h"
#include "foundation/ert/TmplList.h"

// A text that kernel streams hold: in text form between double quotes, which it therefore cannot contain itself; in
// binary form up to a zero byte.
class ebs_String : public ert_String, public ert_RefCounter {
 public:
  using ert_String::ert_String;
  ebs_String() = default;
  ebs_String(const ert_String& textA) : ert_String(textA) {}

  [[gnu::format(printf, 1, 2)]] static ebs_String fromFormat(const char* formatA, ...);

  static const ebs_ClassId& staticClassId();
  const ebs_ClassId& classId() const { return staticClassId(); }

  esm_OutStream& write(esm_OutStream& outA) const;
  esm_InStream& read(esm_InStream& inA);
  // The characters alone.
  esm_OutStream& writePlain(esm_OutStream& outA) const;
  // Up to the line feed, which is taken; without carriage returns.
  esm_InStream& readLine(esm_InStream& inA);
  // After white space, up to the next, which stays.
  esm_InStream& readWord(esm_InStream& inA);
  // After white space, up to the delimiter, which stays.
  esm_InStream& readUntil(esm_InStream& inA, char delimiterA);

  // Beginning with a slash or, as on other systems, with a drive's letter.
  bool isAbsolutePath() const;
  // Makes a path absolute and removes its "." and ".." parts. Warns when ".." leads above the root.
  ebs_String& normalizePath();
};

using ebs_StringPtr = ert_TmplPtr<ebs_String>;

bool ebs_stringsEqual(const char* aA, const char* bA);

class ebs_StringList : public ert_TmplList<ebs_String> {
 public:
  ebs_StringList& operator+=(const ebs_StringList& listA);
  bool operator==(const ebs_StringList& listA) const;
  // The first position of the string; size() when it is not there.
  int32 index(const ebs_String& stringA) const;

  // One quoted string in each line up to "end_of_list".
  esm_OutStream& write(esm_OutStream& outA) const;
  // Also reads a "size =" with that many strings, and strings between braces.
  esm_InStream& readBlock(esm_InStream& inA);
  esm_InStream& read(esm_InStream& inA) { return readBlock(inA); }
  // The lines of a text up to its end, without an empty last one.
  esm_InStream& readLines(esm_InStream& inA);
};

class ebs_StringArr : public ebs_Object, public ert_TmplArr<ebs_String> {
  ebs_CLASS(ebs_StringArr);

  void fields(ebs_Fields& fieldsA) override;
  void free() override { clear(); }
  // The first position of the string; size() when it is not there.
  int32 index(const ebs_String& stringA) const;

 protected:
  bool equals(const ebs_Object& objectA) const override;
};

// One string as an object.
class ebs_StringObj : public ebs_Object {
  ebs_CLASS(ebs_StringObj);

  ebs_StringObj() = default;
  explicit ebs_StringObj(const ebs_String& stringA) : stringE(stringA) {}

  void fields(ebs_Fields& fieldsA) override;
  void free() override { stringE.clear(); }

  ebs_String stringE;

 protected:
  bool equals(const ebs_Object& objectA) const override;
};

class ebs_StringListObj : public ebs_Object {
  ebs_CLASS(ebs_StringListObj);

  void fields(ebs_Fields& fieldsA) override;
  void free() override { listE.clear(); }

  ebs_StringList listE;

 protected:
  bool equals(const ebs_Object& objectA) const override;
};

// Where the key belongs in an array of pointers to strings that is sorted ascending or, when its first string is
// greater than its last, descending: the first position whose string is not less (descending: not greater) than the
// key.
template <class StringPtrArr>
int32 ebs_stringInsertPos(const ebs_String& keyA, const StringPtrArr& arrA) {
  const int32 size = arrA.size();
  if (size == 0) return 0;
  const bool descending = *arrA[0] > *arrA[size - 1];
  const auto before = [descending](const auto& stringPtrA, const ebs_String& key) {
    return descending ? *stringPtrA > key : *stringPtrA < key;
  };
  return static_cast<int32>(std::lower_bound(arrA.begin(), arrA.end(), keyA, before) - arrA.begin());
}
