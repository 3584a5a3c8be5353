#pragma once

#include <cctype>
#include <string>

#include "foundation/ebs/ClassTables.h"
#include "foundation/ebs/FilledText.h"
#include "foundation/ebs/Object.h"
#include "foundation/ert/ErrorTest.h"
#include "foundation/esm/MemStreams.h"

// Checks that the tests of every kernel class can use. The class's library must have been started.

inline std::string ebs_streamOf(const ebs_Object& objectA, esm_IOType ioTypeA) {
  esm_OutMemStream out(ioTypeA);
  objectA.write(out);
  return std::string(reinterpret_cast<const char*>(out.data()), out.size());
}

// The text with newA in the place of oldA.
inline std::string ebs_changed(const std::string& textA, const std::string& oldA, const std::string& newA) {
  EXPECT_THAT(textA, testing::HasSubstr(oldA));
  return std::string(textA).replace(textA.find(oldA), oldA.size(), newA);
}

// A new object of the class that the stream names.
inline ebs_ObjectPtr ebs_objectFrom(const std::string& streamA) {
  esm_InMemStream in(streamA.data(), streamA.size(), esm_IO_DETECT);
  ebs_ObjectPtr object;
  object.create(ebs_ClassId().peek(in));
  in >> *object;
  EXPECT_TRUE(in.atEnd()) << "read only " << in.tellg() << " of " << streamA.size() << " bytes";
  return object;
}

// The object survives text, binary and cloning, and no part of its binary form is taken for the whole. Give it a value
// in each field.
inline void ebs_testStreams(const ebs_Object& objectA) {
  SCOPED_TRACE(objectA.classId().name());
  const std::string text = ebs_streamOf(objectA, esm_IO_TEXT);
  const std::string binary = ebs_streamOf(objectA, esm_IO_BINARY);
  EXPECT_EQ(ebs_streamOf(*ebs_objectFrom(text), esm_IO_TEXT), text);
  EXPECT_EQ(ebs_streamOf(*ebs_objectFrom(binary), esm_IO_BINARY), binary);
  EXPECT_EQ(ebs_streamOf(*ebs_objectFrom(binary), esm_IO_TEXT), text);
  EXPECT_EQ(ebs_streamOf(*objectA.clone(), esm_IO_BINARY), binary);
  for (size_t size = 0; size < binary.size(); size += 1 + size / 256) {
    EXPECT_THROW(ebs_objectFrom(binary.substr(0, size)), ert_Error) << "cut to " << size << " bytes";
  }
}

// Streams of a version newer than the class's own are refused. Classes without a version pass.
inline void ebs_testNewerVersion(const ebs_Object& objectA) {
  std::string text = ebs_streamOf(objectA, esm_IO_TEXT);
  // vde_Pose 1.00 ..., or behind the record of a base: vde_Pose ... vde_Pose version = 1.00
  const std::string name = objectA.classId().name(), record = name + " version = ";
  const size_t place = text.find(record);
  const size_t version = place == std::string::npos ? name.size() + 1 : place + record.size();
  if (version + 3 < text.size() && std::isdigit(text[version]) && text[version + 1] == '.') {
    EXPECT_THROW(ebs_objectFrom(text.replace(version, 1, "9")), ert_Error);
  }
}

// What streams rely on, for one class: its id gives an object of it, which passes ebs_testStreams when new and when its
// fields are filled, and newer versions are refused. Returns how many fields could be filled.
inline int32 ebs_testClass(const ebs_ClassId& cidA, const ebs_Object& newObjectA) {
  SCOPED_TRACE(cidA.name());
  EXPECT_STREQ(newObjectA.classId().name(), cidA.name());
  ebs_testStreams(newObjectA);
  ebs_testNewerVersion(newObjectA);
  const ebs_FilledText filled(newObjectA);
  if (filled.filled() > 0) ebs_testStreams(*ebs_objectFrom(filled.text()));
  return filled.filled();
}

// The same for each class that the library creates.
inline void ebs_testLibrary(const char* prefixA) {
  int32 created = 0;
  ebs_forEachClass(ebs_classTable(prefixA), [&](const ebs_ClassId& cid, const ebs_Object& objectA) {
    ++created;
    ebs_testClass(cid, objectA);
  });
  EXPECT_GT(created, 0) << prefixA;
}
