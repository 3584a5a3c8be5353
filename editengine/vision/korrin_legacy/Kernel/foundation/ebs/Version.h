#pragma once

#include "foundation/ebs/ClassId.h"
#include "foundation/ebs/Object.h"
#include "foundation/ebs/String.h"

// The version of stored data: 100 x major + minor, in text 1.00.
class ebs_Version {
 public:
  ebs_Version() = default;
  ebs_Version(int32 versionA) : versionE(versionA) {}

  int32 version() const { return versionE; }
  bool operator==(const ebs_Version&) const = default;
  void toString(ebs_String& stringA) const;
  // Throws when versionA, found in a stream, is newer than this version of the class.
  void checkNewer(const ebs_Version& versionA, const ebs_ClassId& classIdA) const;

  esm_OutStream& write(esm_OutStream& outA) const;
  esm_InStream& read(esm_InStream& inA);

 private:
  int32 versionE = 0;
};

// The version record of a class in an object's stream. In text it begins with the class's name and "version =" unless
// withoutNameA; the reader accepts both forms. The reader returns the stream's version and refuses one above versionA.
int32 ebs_version(esm_InStream& inA, const ebs_ClassId& cidA, int32 versionA, bool withoutNameA = false);
void ebs_writeVersion(esm_OutStream& outA, const ebs_ClassId& cidA, int32 versionA, bool withoutNameA = false);

// The version of the program that made something.
class ebs_CodeVersion : public ebs_Object {
  ebs_CLASS(ebs_CodeVersion);

  void fields(ebs_Fields& fieldsA) override;
  void free() override { tagE.clear(); }

  int32 majorE = 0;
  int32 minorE = 0;
  int32 updateE = 0;
  int32 buildE = 0;
  ebs_String tagE;

 protected:
  bool equals(const ebs_Object& objectA) const override;
};
