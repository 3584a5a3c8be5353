#include "foundation/ebs/ClassId.h"

#include <cstring>
#include <string>

#include "foundation/ebs/Registry.h"
#include "foundation/ert/Error.h"

namespace {

// White space is skipped; the token ends before the next, and after 1024 characters.
std::string readToken(esm_InStream& inA) {
  std::string token;
  inA.skipWhiteSpace();
  while (token.size() < 1024 && inA.peek() && !std::strchr(" \t\r\n", inA.peek())) token += inA.get();
  return token;
}

// A class identity in binary form: 0, the io type and the id; or, in older streams, 1, 2 or 3 and the 16-bit numbers of
// the branch, of something unused, of the library and of the class.
struct BinaryIdentity {
  int32 length = 0;  // in bytes; 0 when the stream holds no identity
  uint32 id = 0;     // valid, or 0

  explicit BinaryIdentity(esm_InStream& inA) {
    uint8 bytes[9] = {};
    const int64 size = inA._peek(bytes, sizeof bytes);
    const auto number = [&](int32 atA) { return uint32(bytes[atA] | bytes[atA + 1] << 8); };
    const int32 needed = bytes[0] == 0 ? 6 : 9;
    if (size < needed || bytes[0] > 3) return;
    length = needed;
    if (bytes[0] == 0) {
      id = number(2) | number(4) << 16;
    } else if (number(1) < 1024 && number(5) < 1024 && number(7) < 4096) {
      id = number(1) << 22 | number(5) << 12 | number(7);
    }
    if (!ebs_validClassId(id)) id = 0;
  }
};

}  // namespace

bool ebs_ClassId::isKindOf(uint32 idA) const {
  for (const ebs_ClassId* entry = this; entry; entry = entry->basePtrE) {
    if (entry->idE == idA) return true;
  }
  return false;
}

ebs_ClassId& ebs_ClassId::assign(uint32 idA) {
  if (!ebs_validClassId(idA)) {
    throw ert_Error("ebs_ClassId& ebs_ClassId::assign( uint32 idA ): class id '%u' is not registered", idA);
  }
  return *this = ebs_classEntry(idA);
}

ebs_ClassId& ebs_ClassId::assign(const char* nameA) { return *this = ebs_classId(nameA); }

ebs_Object* ebs_ClassId::create() const {
  if (!libPtrE || !libPtrE->factory()) {
    throw ert_Error("ebs_Object* ebs_ClassId::create() const: the library of class '%s' is not initialized",
                    nameE ? nameE : "");
  }
  return libPtrE->factory()(idE);
}

ebs_ClassId& ebs_ClassId::init(const ebs_LibId* libIdPtrA, std::span<const ebs_ClassId> tableA) {
  constexpr char kSignature[] = "ebs_ClassId& ebs_ClassId::init( const ebs_LibId* libIdPtrA )";
  if (libPtrE) throw ert_Error("%s: attempt to initialize class '%s' twice", kSignature, nameE);
  libPtrE = libIdPtrA;
  const std::string base = baseNameE;
  if (base.empty() || (base.size() == 11 && base.ends_with("NoClass"))) return *this;
  uint32 baseId = 0;
  if (base == nameE) throw ert_Error("%s: class '%s' is its own base", kSignature, nameE);
  if (const ebs_ClassId* const sibling = ebs_findIn(tableA, baseNameE)) {
    basePtrE = sibling;
  } else if (ebs_findClassId(baseNameE, &baseId)) {
    basePtrE = &ebs_classEntry(baseId);
  } else {
    throw ert_Error("%s: attempt to initialize class '%s': could not find base class '%s'", kSignature, nameE,
                    baseNameE);
  }
  return *this;
}

esm_OutStream& ebs_ClassId::write(esm_OutStream& outA) const {
  if (outA.isText()) return outA << nameE << " ";
  return outA << uint8(0) << uint8(outA.ioType()) << idE;
}

esm_InStream& ebs_ClassId::read(esm_InStream& inA) {
  constexpr char kSignature[] = "esm_InStream& ebs_ClassId::read( esm_InStream& inA )";
  if (inA.isText()) {
    assign(readToken(inA).c_str());
    return inA;
  }
  const BinaryIdentity identity(inA);
  if (identity.length == 0) inA.error("%s: binary detection failed", kSignature);
  if (identity.id == 0) inA.error("%s: binary detection failed (invalid id value)", kSignature);
  inA.seekg(identity.length, esm_SEEK_CURRENT);
  assign(identity.id);
  return inA;
}

ebs_ClassId& ebs_ClassId::peek(esm_InStream& inA) {
  uint32 id = 0;
  if (inA.isText()) {
    inA.skipWhiteSpace();
    const esm_InStream::Mark mark = inA.mark();
    ebs_findClassId(readToken(inA).c_str(), &id);
    inA.reset(mark);
  } else {
    id = BinaryIdentity(inA).id;
  }
  if (id) {
    assign(id);
  } else {
    setNoClass();
  }
  return *this;
}
