#pragma once

#include "foundation/ebs/ClassId.h"
#include "foundation/ert/RefCounter.h"
#include "foundation/ert/TmplArr.h"
#include "foundation/ert/TmplPtr.h"

class ebs_Fields;
class ebs_ObjectPtr;
class ebs_String;

// The root of the kernel's classes: objects that know their class, are written to and read from kernel streams, and are
// created by the class id that a stream names. A class declares itself with ebs_CLASS and lists its fields once, in
// `fields`; ebs/Fields.h shows how. An object and whatever refers to it belong to one thread at a time.
class ebs_Object : public ert_RefCounter {
 public:
  ebs_Object() = default;
  ebs_Object(const ebs_Object&) = default;

  using ebs_Identified = ebs_Object;
  static const ebs_ClassId& staticClassId();
  virtual const ebs_ClassId& classId() const { return staticClassId(); }
  bool isKindOf(const ebs_ClassId& cidA) const { return classId().isKindOf(cidA); }

  // Takes over the value of an object of the same class or one derived from it, or of one that convertFrom knows;
  // throws for any other. ebs_CLASS provides it.
  virtual ebs_Object& operator=(const ebs_Object&) { return *this; }
  // The same, for use through a reference to a base class, where `a = b` would copy the base's part alone.
  virtual ebs_Object& copy(const ebs_Object& objectA) { return *this = objectA; }
  // A new object of this object's class with its value.
  ebs_ObjectPtr clone() const;

  bool operator==(const ebs_Object& objectA) const { return equals(objectA); }
  // Whether both write the same class and fields.
  bool hasSameFields(const ebs_Object& objectA) const;

  // The class identity, then the fields. After a failed read the object is as a new one.
  esm_OutStream& write(esm_OutStream& outA) const;
  esm_InStream& read(esm_InStream& inA);
  // The object's own fields in stream order, after those of its base. Called by read and write.
  virtual void fields(ebs_Fields& fieldsA);

  void readFile(const char* fileNameA);
  void writeBytes(ert_TmplArr<uint8>& bytesA, esm_IOType ioTypeA) const;
  void toString(ebs_String& stringA) const;
  void fromString(const ebs_String& stringA);

  // Prepares what the object derives from its fields, once they are read or set; also for the objects it owns.
  virtual void init() const {}
  // Back to the empty state.
  virtual void free() {}
  // Drops buffers that only speed up processing; also for the objects it owns.
  virtual void freeWorkMemory() {}

 protected:
  // What == answers. Here: whether the classes are the same.
  virtual bool equals(const ebs_Object& objectA) const { return classId() == objectA.classId(); }
  // Takes over the value of an object of a foreign class; false when the class cannot.
  virtual bool convertFrom(const ebs_Object&) { return false; }

  template <class Type>
  static ebs_Object& assign(Type& targetA, const ebs_Object& objectA, const char* colonA = " :");

 private:
  [[noreturn]] static void refuse(const ebs_Object& objectA, const ebs_ClassId& targetA, const char* colonA);
};

template <class Type>
ebs_Object& ebs_Object::assign(Type& targetA, const ebs_Object& objectA, const char* colonA) {
  if (const Type* const same = dynamic_cast<const Type*>(&objectA)) {
    if (same != &targetA) targetA = *same;
  } else if (!static_cast<ebs_Object&>(targetA).convertFrom(objectA)) {
    refuse(objectA, Type::staticClassId(), colonA);
  }
  return targetA;
}

// Opens the declaration of a kernel class: its identity, and its assignment from any object, which uses the class's own
// `operator=(const classA&)`. The class must stand in the class tables; one that does not leaves this out, and is its
// base to streams. A few classes refuse with ": cannot convert" in place of " : cannot convert"; these add ":" as a
// second argument. What follows is public.
#define ebs_CLASS(classA, ...)                                            \
 public:                                                                  \
  ebs_Object& operator=(const ebs_Object& objectA) override {             \
    return ebs_Object::assign(*this, objectA __VA_OPT__(, ) __VA_ARGS__); \
  }                                                                       \
  ebs_IDENTITY(classA)

// The same for a class of which there are only derived objects. Two of them do not assign as `a = b`, which would copy
// nothing of the derived classes: use `a.copy(b)`. Images do assign so, by a virtual operator of their own: therefore
// eim_Image has ebs_CLASS.
#define ebs_ABSTRACT_CLASS(classA)                                    \
 protected:                                                           \
  classA& operator=(const classA&) = default;                         \
                                                                      \
 public:                                                              \
  ebs_Object& operator=(const ebs_Object&) override { return *this; } \
  ebs_IDENTITY(classA)

#define ebs_IDENTITY(classA)                                   \
  using ebs_Identified = classA;                               \
  static const ebs_ClassId& staticClassId() {                  \
    static const ebs_ClassId& entry = ebs_tableEntry(#classA); \
    return entry;                                              \
  }                                                            \
  const ebs_ClassId& classId() const override { return staticClassId(); }

// False for a class that forgot its ebs_CLASS and so would pass for its base.
template <class Type>
constexpr bool ebs_hasIdentity = std::is_same_v<typename Type::ebs_Identified, Type>;

// A counting pointer to an object of any class.
class ebs_ObjectPtr : public ert_TmplPtr<ebs_Object> {
 public:
  using ert_TmplPtr<ebs_Object>::ert_TmplPtr;
  ebs_ObjectPtr(const ert_TmplPtr<ebs_Object>& ptrA) : ert_TmplPtr<ebs_Object>(ptrA) {}

  // Holds a new object of the class.
  ebs_ObjectPtr& create(const ebs_ClassId& classIdA);
  // Holds the object that the stream contains or names a file for.
  ebs_ObjectPtr& readFileRef(esm_InStream& inA);
};

// What the declarations above name, and what each class needs to list its fields.
#include "foundation/ebs/Fields.h"
#include "foundation/ebs/String.h"
