#include "foundation/ebs/String.h"

#include <cctype>
#include <cstring>

#include "foundation/ebs/Fields.h"
#include "foundation/esm/FileStreams.h"

namespace {

// Takes the characters up to the delimiter, which stays, or to the end of the text.
template <class IsEnd>
std::string readWhile(esm_InStream& inA, IsEnd isEndA) {
  std::string text;
  while (inA.peek() && !isEndA(inA.peek())) text += inA.get();
  return text;
}

}  // namespace

ebs_String ebs_String::fromFormat(const char* formatA, ...) {
  va_list args;
  va_start(args, formatA);
  const ebs_String text = ert_format(formatA, args);
  va_end(args);
  return text;
}

const ebs_ClassId& ebs_String::staticClassId() {
  static const ebs_ClassId& entry = ebs_tableEntry("ebs_String");
  return entry;
}

esm_OutStream& ebs_String::write(esm_OutStream& outA) const {
  if (!outA.isText()) {
    outA.write(c_str(), 1, length() + 1);
    return outA;
  }
  if (find("\"")) {
    throw ert_Error(
        "esm_OutStream& ebs_String::write( esm_OutStream& outA ) const: '%s' contains a double quote, which text "
        "streams cannot hold",
        c_str());
  }
  // Around the stream's indentation, which would become part of a text with several lines.
  outA.put('"');
  outA.write(c_str(), 1, length());
  outA.put('"');
  return outA;
}

esm_InStream& ebs_String::read(esm_InStream& inA) {
  if (inA.isText()) {
    inA.expect("\"");
    *this = readWhile(inA, [](uint8 byteA) { return byteA == '"'; });
    if (inA.peek()) inA.get();
    return inA;
  }
  *this = readWhile(inA, [](uint8) { return false; });
  if (inA.eof()) inA.error("esm_InStream& ebs_String::read( esm_InStream& inA ): could not read binary value");
  inA.get();
  return inA;
}

esm_OutStream& ebs_String::writePlain(esm_OutStream& outA) const { return outA << c_str(); }

esm_InStream& ebs_String::readLine(esm_InStream& inA) {
  *this = readWhile(inA, [](uint8 byteA) { return byteA == '\n'; });
  remove('\r');
  if (inA.peek()) inA.get();
  return inA;
}

esm_InStream& ebs_String::readWord(esm_InStream& inA) {
  inA.skipSpace();
  *this = readWhile(inA, [](uint8 byteA) { return std::strchr(" \t\r\n", byteA) != nullptr; });
  return inA;
}

esm_InStream& ebs_String::readUntil(esm_InStream& inA, char delimiterA) {
  inA.skipSpace();
  *this = readWhile(inA, [delimiterA](uint8 byteA) { return byteA == delimiterA; });
  return inA;
}

bool ebs_String::isAbsolutePath() const {
  return subString(0, 1) == "/" || (subString(1, 2) == ":/" && std::isalpha((*this)[0]));
}

ebs_String& ebs_String::normalizePath() {
  toUnixPath();
  if (!isAbsolutePath()) insert(0, "/").insert(0, esm_currentDir().c_str());
  std::string path = string();
  size_t at = 0;
  while ((at = path.find("/./", at)) != std::string::npos) path.erase(at, 2);
  at = 0;
  while ((at = path.find("/../", at)) != std::string::npos) {
    const size_t parent = at == 0 ? std::string::npos : path.rfind('/', at - 1);
    if (parent == std::string::npos) {
      ert_warning(
          "void ert_TmplString< T >::normalizePath(): processed path contains parent directory string '..' but parent "
          "directory cannot be determined");
      break;
    }
    path.erase(parent, at + 3 - parent);
    at = parent;
  }
  return *this = path;
}

bool ebs_stringsEqual(const char* aA, const char* bA) { return !std::strcmp(aA, bA); }

ebs_StringList& ebs_StringList::operator+=(const ebs_StringList& listA) {
  const int32 count = listA.size();  // listA may be this list
  for (int32 i = 0; i < count; ++i) append(listA[i]);
  return *this;
}

bool ebs_StringList::operator==(const ebs_StringList& listA) const {
  if (size() != listA.size()) return false;
  for (int32 i = 0; i < size(); ++i) {
    if ((*this)[i] != listA[i]) return false;
  }
  return true;
}

int32 ebs_StringList::index(const ebs_String& stringA) const {
  int32 i = 0;
  while (i < size() && (*this)[i] != stringA) ++i;
  return i;
}

esm_OutStream& ebs_StringList::write(esm_OutStream& outA) const {
  if (outA.isText()) {
    outA << "\n";
  } else {
    outA << int32(0) << size();
  }
  for (int32 i = 0; i < size(); ++i) {
    outA << (*this)[i];
    if (outA.isText()) outA << "\n";
  }
  if (outA.isText()) outA << "end_of_list\n";
  return outA;
}

esm_InStream& ebs_StringList::readBlock(esm_InStream& inA) {
  clear();
  if (inA.isText() && !inA.check("size =")) {
    const char* const end = inA.check("{") ? "}" : "end_of_list";
    while (!inA.check(end) && !inA.atEnd()) inA >> append();
    return inA;
  }
  if (!inA.isText()) {
    int32 lead = 0;
    inA >> lead;
    if (lead != 0) {
      throw ert_Error("esm_InStream& ebs_StringList::readBlock( esm_InStream& inA ): binary detection failed");
    }
  }
  for (int32 count = inA.readCount(); count > 0; --count) inA >> append();
  return inA;
}

esm_InStream& ebs_StringList::readLines(esm_InStream& inA) {
  clear();
  while (inA.peek()) append().readLine(inA);
  if (size() > 0 && (*this)[size() - 1].length() == 0) removeLast();
  return inA;
}

void ebs_StringArr::fields(ebs_Fields& fieldsA) {
  ebs_Object::fields(fieldsA);
  fieldsA.version(100, staticClassId());
  fieldsA.lines(*this);
}

bool ebs_StringArr::equals(const ebs_Object& objectA) const {
  const auto* const other = dynamic_cast<const ebs_StringArr*>(&objectA);
  return other && isEqual(*other);
}

int32 ebs_StringArr::index(const ebs_String& stringA) const {
  return static_cast<int32>(std::find(begin(), end(), stringA) - begin());
}

void ebs_StringObj::fields(ebs_Fields& fieldsA) {
  ebs_Object::fields(fieldsA);
  fieldsA.value(stringE);
}

bool ebs_StringObj::equals(const ebs_Object& objectA) const {
  const auto* const other = dynamic_cast<const ebs_StringObj*>(&objectA);
  return other && stringE == other->stringE;
}

void ebs_StringListObj::fields(ebs_Fields& fieldsA) {
  ebs_Object::fields(fieldsA);
  fieldsA.value(listE);
}

bool ebs_StringListObj::equals(const ebs_Object& objectA) const {
  const auto* const other = dynamic_cast<const ebs_StringListObj*>(&objectA);
  return other && listE == other->listE;
}
