#pragma once

#include <string>

#include "foundation/ebs/Object.h"
#include "foundation/ebs/Registry.h"
#include "foundation/ert/ErrorTest.h"
#include "foundation/esm/MemStreams.h"

// Checks that the tests of every kernel class can use. The class's library must have been started.

inline std::string ebs_streamOf(const ebs_Object& objectA, esm_IOType ioTypeA) {
  esm_OutMemStream out(ioTypeA);
  objectA.write(out);
  return std::string(reinterpret_cast<const char*>(out.data()), out.size());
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

// Each class that the library's factory creates names itself rightly and passes ebs_testStreams when new.
inline void ebs_testLibrary(const char* prefixA) {
  int32 created = 0;
  for (const ebs_ClassId& cid : ebs_classTable(prefixA).classes) {
    ebs_ObjectPtr object;
    try {
      object.create(cid);
    } catch (const ert_Error&) {
      continue;  // a class without objects
    }
    ++created;
    EXPECT_STREQ(object->classId().name(), cid.name());
    ebs_testStreams(*object);
  }
  EXPECT_GT(created, 0) << prefixA;
}
