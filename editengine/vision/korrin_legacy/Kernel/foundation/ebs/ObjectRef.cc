#include "foundation/ebs/ObjectRef.h"

#include <algorithm>
#include <cctype>
#include <cstdlib>

#include "foundation/ebs/Nesting.h"
#include "foundation/ebs/Registry.h"
#include "foundation/esm/FileStreams.h"

namespace {

// The class that reads a whole file of this name, for files that do not name their class themselves.
const char* classOfFile(const ebs_String& nameA) {
  constexpr const char* kPictures[] = {"bmp", "dcx",  "dib", "eps", "gif", "ico", "iff", "jpeg", "jpg", "pbm", "pcx",
                                       "pct", "pict", "png", "pnm", "ppm", "tga", "tif", "tiff", "wmf", "xbm", "xpm"};
  const size_t point = nameA.string().rfind('.');
  if (point == std::string::npos) return nullptr;
  std::string extension = nameA.string().substr(point + 1);
  std::transform(extension.begin(), extension.end(), extension.begin(),
                 [](uint8 charA) { return std::tolower(charA); });
  if (extension == "lst") return "ebs_ObjectFList";
  if (extension == "pgm") return "eim_ByteImage";
  return std::find(std::begin(kPictures), std::end(kPictures), extension) == std::end(kPictures) ? nullptr
                                                                                                 : "eim_RGBByteImage";
}

bool isBesideStream(const ebs_String& nameA) { return nameA.subString(0, 2) == "./"; }

// The path of a file that a stream names.
ebs_String pathOf(const ebs_String& nameA, const ebs_String& directoryA) {
  if (isBesideStream(nameA) && directoryA.length() > 0) return directoryA.string() + nameA.string().substr(1);
  return ebs_findFile(nameA);
}

// What follows in the stream, for a message.
ebs_String excerpt(esm_InStream& inA) {
  char bytes[65] = {};
  inA._read(bytes, 64);
  return bytes;
}

}  // namespace

ebs_String ebs_findFile(const ebs_String& nameA, const char* envVarA, int32 accessModeA, bool* foundA) {
  if (foundA) *foundA = false;
  const char* const directories = std::getenv(envVarA);
  if (nameA.isAbsolutePath() || !directories) return nameA;
  ebs_String name = nameA, list = directories;
  name.toUnixPath();
  list.toUnixPath();
  constexpr char kSeparators[] = " ;";
  for (size_t begin = 0; (begin = list.string().find_first_not_of(kSeparators, begin)) != std::string::npos;) {
    const size_t end = std::min(list.string().find_first_of(kSeparators, begin), list.string().size());
    std::string path = list.string().substr(begin, end - begin);
    if (path.back() != '/') path += '/';
    path += name.string();
    if (esm_fileAccess(path.c_str(), accessModeA)) {
      if (foundA) *foundA = true;
      return path;
    }
    begin = end;
  }
  return name;
}

void ebs_refuseCast(const ebs_Object* objectA, const ebs_ClassId& cidA, const char* signatureA) {
  if (!objectA) throw ert_Error("%s: cidA = %s no object is referenced", signatureA, cidA.name());
  throw ert_Error("%s: cannot cast '%s&' to '%s&'", signatureA, objectA->classId().name(), cidA.name());
}

ebs_ObjectPtr& ebs_ObjectPtr::readFileRef(esm_InStream& inA) { return *this = ebs_ObjectRef().read(inA); }

const ebs_ClassId& ebs_ObjectRef::staticClassId() {
  static const ebs_ClassId& entry = ebs_tableEntry("ebs_ObjectRef");
  return entry;
}

ebs_ObjectRef& ebs_ObjectRef::share(const ebs_ObjectPtr& ptrA) {
  ebs_ObjectPtr::operator=(ptrA);
  return *this;
}

ebs_Object& ebs_ObjectRef::put(const ebs_Object& objectA) {
  if (*this && (*this)->classId() == objectA.classId()) {
    **this = objectA;
  } else {
    *this = objectA;
  }
  return **this;
}

bool ebs_ObjectRef::operator==(const ebs_ObjectRef& refA) const {
  return ptr() == refA.ptr() || (ptr() && refA.ptr() && **this == *refA);
}

esm_OutStream& ebs_ObjectRef::write(esm_OutStream& outA) const {
  outA << staticClassId();
  if (outA.isText()) {
    outA << (*this ? "to " : "to NULL ");
  } else {
    outA << bool(*this);
  }
  return *this ? outA << **this : outA;
}

ebs_ObjectRef& ebs_ObjectRef::read(esm_InStream& inA) {
  release();
  if (inA.isText() && inA.peekCheck("\"")) {
    const ebs_Nesting nesting(ebs_Nesting::FILES);
    ebs_String name;
    inA >> name;
    esm_InFStream file(pathOf(name.toUnixPath(), inA.directory()), esm_IO_DETECT);
    return read(file);
  }
  if (inA.isText() && inA.check("NULL")) return *this;
  ebs_ClassId cid;
  if (cid.peek(inA).id() == 0) {
    inA.error(
        "ebs_ObjectRef& ebs_ObjectRef::read( esm_InStream& inA ):\nCould not detect class ID.\nUnknown data "
        "format.\n...reading:\n%s",
        excerpt(inA).c_str());
  }
  if (cid == staticClassId()) {
    inA >> cid;
    bool present = true;
    if (inA.isText()) {
      inA.expect("to");
      present = !inA.check("NULL");
    } else {
      inA >> present;
    }
    if (!present) return *this;
  }
  ebs_ObjectFRPtr object;
  object.load(inA);
  return share(object.ptr());
}

void ebs_ObjectFRPtr::share(const ebs_ObjectPtr& ptrA) {
  ptrE = ptrA;
  setFile({});
}

void ebs_ObjectFRPtr::setFile(const ebs_String& nameA, const ebs_String& directoryA) {
  fileNameE = nameA;
  fileNameE.toUnixPath();
  if (fileNameE.length() > 0) {
    ebs_WithoutFiles::check();  // the file would be loaded later, when nothing tells any more who named it
    ptrE.release();
  }
  directoryE.clear();
  // Absolute, because the file may be loaded when the process works elsewhere.
  if (isBesideStream(fileNameE) && directoryA.length() > 0) (directoryE = directoryA).normalizePath();
}

void ebs_ObjectFRPtr::setFileName(const char* nameA) {
  setFile(nameA);
  loadFile();
}

const ebs_ObjectPtr& ebs_ObjectFRPtr::ptr() const {
  if (!ptrE && fileNameE.length() > 0) loadFile();
  return ptrE;
}

bool ebs_ObjectFRPtr::isAccessible() const {
  return ptrE || (fileNameE.length() > 0 && esm_fileAccess(pathOf(fileNameE, directoryE).c_str(), 4));
}

void ebs_ObjectFRPtr::loadFile() const {
  const ebs_Nesting nesting(ebs_Nesting::FILES);
  ptrE.release();
  const ebs_String path = pathOf(fileNameE, directoryE);
  if (const char* const className = classOfFile(path)) {
    ebs_ObjectPtr object;
    object.create(ebs_classId(className))->readFile(path.c_str());
    ptrE = object;
  } else {
    esm_InFStream file(path, esm_IO_DETECT);
    load(file);
  }
}

esm_InStream& ebs_ObjectFRPtr::load(esm_InStream& inA) const {
  constexpr char kSignature[] = "esm_InStream& ebs_ObjectFRPtr::load( esm_InStream& inA ) const";
  ptrE.release();
  ebs_ClassId cid;
  cid.peek(inA);
  const char* const file = inA.fileName();
  if (cid.id() == 0 && inA.isText()) {
    ebs_String line;
    line.readLine(inA);
    if (file) {
      throw ert_Error("%s: Could not detect format of ascii file '%s'\nCurrent line read:\n%.255s", kSignature, file,
                      line.c_str());
    }
    throw ert_Error("%s: Could not detect format of ascii stream\nCurrent line read:\n%.255s", kSignature,
                    line.c_str());
  }
  if (cid.id() == 0) {
    if (file) throw ert_Error("%s: could not detect format of binary file '%s'", kSignature, file);
    throw ert_Error("%s: could not detect stream format", kSignature);
  }
  ebs_ObjectPtr object;
  if (cid == ebs_ObjectFRef::staticClassId()) {
    const ebs_Nesting nesting(ebs_Nesting::OBJECTS);  // objects count themselves
    object = ebs_ObjectFRef().read(inA).ptr();
  } else {
    inA >> *object.create(cid);
  }
  ptrE = object;
  return inA;
}

bool ebs_ObjectFRPtr::unload() const {
  if (fileNameE.length() > 0) ptrE.release();
  return fileNameE.length() > 0;
}

void ebs_ObjectFRPtr::init() const {
  if (!ptr()) return;
  fileNameE.clear();
  ptrE->init();
}

void ebs_ObjectFRPtr::cloneObject() {
  if (ptrE) ptrE = ptrE->clone();
}

const ebs_ClassId& ebs_ObjectFRef::staticClassId() {
  static const ebs_ClassId& entry = ebs_tableEntry("ebs_ObjectFRef");
  return entry;
}

ebs_ObjectFRef& ebs_ObjectFRef::operator=(const ebs_Object& objectA) {
  share(objectA.clone());
  return *this;
}

esm_OutStream& ebs_ObjectFRef::write(esm_OutStream& outA) const {
  const bool hasFile = fileName().length() > 0;
  const bool present = hasFile || ptr();
  outA << staticClassId();
  if (outA.isText()) {
    outA << (present ? "to " : "to NULL ");
  } else {
    outA << present;
    if (present) outA << hasFile;
  }
  if (hasFile) return outA << fileName();
  return present ? outA << *ptr() : outA;
}

ebs_ObjectFRef& ebs_ObjectFRef::read(esm_InStream& inA) {
  share(nullptr);
  const auto readFileName = [&] {
    ebs_String name;
    inA >> name;
    setFile(name, inA.directory());
  };
  if (inA.isText() && inA.peekCheck("\"")) {
    readFileName();
    return *this;
  }
  ebs_ClassId cid;
  if (cid.peek(inA).id() == 0) {
    throw ert_Error("ebs_ObjectFRef& ebs_ObjectFRef::read( esm_InStream& inA ): unknown file format\n...reading:\n%s",
                    excerpt(inA).c_str());
  }
  if (cid == ebs_ObjectRef::staticClassId()) {
    share(ebs_ObjectRef().read(inA));
    return *this;
  }
  if (cid == staticClassId()) {
    inA >> cid;
    bool present = true, hasFile = false;
    if (inA.isText()) {
      inA.expect("to");
      present = !inA.check("NULL");
      hasFile = present && inA.peekCheck("\"");
    } else {
      inA >> present;
      if (present) inA >> hasFile;
    }
    if (hasFile) readFileName();
    if (hasFile || !present) return *this;
  }
  load(inA);
  return *this;
}

esm_InStream& ebs_readFileRefOld(esm_InStream& inA, ebs_ObjectFRPtr& ptrA) {
  bool isInline = true;
  if (inA.isText()) {
    isInline = inA.check("data:") || !inA.check("file =");
  } else {
    inA >> isInline;
  }
  if (isInline) {
    ptrA.share(nullptr);
    return ptrA.load(inA);
  }
  if (inA.isText()) inA.skipWhiteSpace();
  ebs_String name;
  name.readLine(inA);
  ptrA.setFile(name, inA.directory());
  return inA;
}
