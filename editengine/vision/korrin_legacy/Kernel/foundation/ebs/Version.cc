#include "foundation/ebs/Version.h"

#include <cctype>
#include <cmath>

#include "foundation/ebs/Fields.h"
#include "foundation/ebs/Number.h"

void ebs_Version::toString(ebs_String& stringA) const { stringA.format("%i.%02i", versionE / 100, versionE % 100); }

void ebs_Version::checkNewer(const ebs_Version& versionA, const ebs_ClassId& classIdA) const {
  if (versionA.versionE <= versionE) return;
  ebs_String own, other;
  toString(own);
  versionA.toString(other);
  throw ert_Error(
      "void ebs_Version::checkNewer( const ebs_Version& versionA, ebs_ClassId classIdA ) const: in class '%s' of "
      "version '%s':\nDetected data block with higher version number '%s'.\nProbably an update of the ZQT library is "
      "required.",
      classIdA.name(), own.c_str(), other.c_str());
}

esm_OutStream& ebs_Version::write(esm_OutStream& outA) const {
  if (!outA.isText()) return outA << versionE;
  ebs_String text;
  toString(text);
  return outA << text.c_str() << " ";
}

esm_InStream& ebs_Version::read(esm_InStream& inA) {
  if (!inA.isText()) return inA >> versionE;
  ebs_String word;
  word.readWord(inA);
  int32 point = 0;
  if (!word.find(".", 0, &point)) {
    throw ert_Error("ebs_Version& ebs_Version::read( esm_InStream& inA ): could not parse version number '%s'",
                    word.c_str());
  }
  versionE = ebs_toInt32(100.0 * word.toInt32() + word.subString(point + 1, word.length()).toInt32());
  return inA;
}

int32 ebs_version(esm_InStream& inA, const ebs_ClassId& cidA, int32 versionA, bool withoutNameA) {
  int32 version = 0;
  if (inA.isText()) {
    // Whether the name was written is not certain for every class, and a number never begins a class name.
    inA.skipWhiteSpace();
    if (inA.check(cidA.name())) {
      inA.expect("version =");
    } else if (!withoutNameA && !std::isdigit(inA.peek())) {
      inA.expect(cidA.name());
    }
    double number = 0;
    inA >> number;
    version = ebs_toInt32(std::floor(number * 100 + 0.5));
  } else {
    inA >> version;
  }
  if (version <= versionA) return version;
  constexpr char kSignature[] = "int32 ebs_version( ebs_InStream& inA, const ebs_ClassId& cidA, int32 versionA )";
  if (const char* const file = inA.fileName()) {
    throw ert_Error(
        "%s:\nreading file '%s' into class '%s'\nversion number '%i' of file is newer than version number '%i' of "
        "class",
        kSignature, file, cidA.name(), version, versionA);
  }
  throw ert_Error(
      "%s:\nreading stream data into class '%s'\nversion number '%i' of stream data is newer than version number '%i' "
      "of class",
      kSignature, cidA.name(), version, versionA);
}

void ebs_writeVersion(esm_OutStream& outA, const ebs_ClassId& cidA, int32 versionA, bool withoutNameA) {
  if (!outA.isText()) {
    outA << versionA;
    return;
  }
  if (!withoutNameA) outA << cidA.name() << " version = ";
  ebs_String text;
  ebs_Version(versionA).toString(text);
  outA << text.c_str() << "\n";
}

void ebs_CodeVersion::fields(ebs_Fields& fieldsA) {
  ebs_Object::fields(fieldsA);
  fieldsA.text("ebs_CodeVersion version = ").inlineVersion(100, staticClassId());
  fieldsA.text("\n");
  fieldsA("major =  ", majorE);
  fieldsA("minor =  ", minorE);
  fieldsA("update = ", updateE);
  fieldsA("build =  ", buildE);
  fieldsA("tag = ", tagE);
}

bool ebs_CodeVersion::equals(const ebs_Object& objectA) const {
  return objectA.isKindOf(staticClassId()) && hasSameFields(objectA);
}
