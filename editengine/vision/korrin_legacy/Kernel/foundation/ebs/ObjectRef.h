#pragma once

#include "foundation/ebs/Object.h"
#include "foundation/ebs/String.h"

// References to objects of any class, as the members through which objects own others. In streams:
//   ebs_ObjectRef to vde_Detector ...    the object itself; readers also take it without the first two words
//   ebs_ObjectRef to NULL                no object; texts may say NULL alone
//   "./detector.emd"                     texts only: the object in a file, beside the stream's own or along ZQT_PATH

// The object as one of the class Type; throws when there is none or one of another class.
template <class Type>
Type& ebs_cast(const ebs_ObjectPtr& ptrA, const char* signatureA);

[[noreturn]] void ebs_refuseCast(const ebs_Object* objectA, const ebs_ClassId& cidA, const char* signatureA);

// Owns an object, or none. Copies own a clone, share() refers to the same object.
class ebs_ObjectRef : public ebs_ObjectPtr {
 public:
  ebs_ObjectRef() = default;
  explicit ebs_ObjectRef(const ebs_ClassId& cidA) { create(cidA); }
  explicit ebs_ObjectRef(const ebs_Object& objectA) : ebs_ObjectPtr(objectA.clone()) {}
  ebs_ObjectRef(const ebs_ObjectRef& refA) : ebs_ObjectPtr(refA ? refA->clone() : ebs_ObjectPtr()) {}
  ebs_ObjectRef(ebs_ObjectRef&&) noexcept = default;

  ebs_ObjectRef& operator=(const ebs_Object& objectA) { return share(objectA.clone()); }
  ebs_ObjectRef& operator=(const ebs_ObjectRef& refA) { return *this = ebs_ObjectRef(refA); }
  ebs_ObjectRef& operator=(ebs_ObjectRef&&) noexcept = default;
  ebs_ObjectRef& share(const ebs_ObjectPtr& ptrA);
  // Gives the object the value of objectA. An object of another class, or none, is replaced by a clone.
  ebs_Object& put(const ebs_Object& objectA);

  static const ebs_ClassId& staticClassId();

  // Whether both refer to equal objects or to none.
  bool operator==(const ebs_ObjectRef& refA) const;

  // ref.object<vde_Detector>(): the object as one of that class; throws when there is none or one of another class.
  template <class Type>
  const Type& object() const {
    return ebs_cast<Type>(*this, "const ebs_Object& ebs_ObjectRef::object( const ebs_ClassId& cidA ) const");
  }
  template <class Type>
  Type& object() {
    return ebs_cast<Type>(*this, "ebs_Object& ebs_ObjectRef::object( const ebs_ClassId& cidA )");
  }

  esm_OutStream& write(esm_OutStream& outA) const;
  // Reads every form above.
  ebs_ObjectRef& read(esm_InStream& inA);
};

// A reference to a Type, or to nothing, for members that only serve with an object of that class. What is read or
// assigned is checked at once: a model with a wrong object is refused where it stands, and use costs no search through
// the classes. In streams, and in what copies and share do, it is an ebs_ObjectRef.
//
//   ebs_RefTo<vde_Detector> detectorE;             // in a header, vde_Detector needs no more than its declaration
//
//   fieldsA("detector = ", detectorE);
//   if (detectorE) detectorE->init();              // without an object, -> and * throw
template <class Type>
class ebs_RefTo {
 public:
  ebs_RefTo() = default;
  explicit ebs_RefTo(const Type& objectA) : refE(objectA) {}

  // Throws for an object that is no Type.
  ebs_RefTo& operator=(const ebs_Object& objectA) { return share(objectA.clone()); }
  ebs_RefTo& share(const ebs_ObjectPtr& ptrA);
  void release() { refE.release(); }

  explicit operator bool() const { return bool(refE); }
  // Null when there is no object.
  const Type* ptr() const { return static_cast<const Type*>(refE.ptr()); }
  Type* ptr() { return static_cast<Type*>(refE.ptr()); }
  const Type& operator*() const { return *required(ptr()); }
  Type& operator*() { return *required(ptr()); }
  const Type* operator->() const { return required(ptr()); }
  Type* operator->() { return required(ptr()); }
  // For functions that take an object of any class.
  const ebs_ObjectRef& ref() const { return refE; }

  bool operator==(const ebs_RefTo& refA) const { return refE == refA.refE; }

  esm_OutStream& write(esm_OutStream& outA) const { return refE.write(outA); }
  ebs_RefTo& read(esm_InStream& inA);

 private:
  template <class Pointer>
  static Pointer required(Pointer ptrA) {
    if (!ptrA) ebs_refuseCast(nullptr, Type::staticClassId(), "ebs_RefTo");
    return ptrA;
  }

  ebs_ObjectRef refE;  // a Type or none
};

// A pointer to an object that may stand in a file of its own, from which it is loaded when it is first needed (lazy
// loading). Copies share the object, once it is loaded.
class ebs_ObjectFRPtr {
 public:
  // Refers to the object without a file.
  void share(const ebs_ObjectPtr& ptrA);
  // Refers to the file; a name that begins with "./" counts from the directory, when there is one.
  void setFile(const ebs_String& nameA, const ebs_String& directoryA = {});
  // Refers to the file and loads it.
  void setFileName(const char* nameA);
  // Empty for an object without a file.
  const ebs_String& fileName() const { return fileNameE; }

  // The object, loaded when it must be; empty when nothing is referenced. Throws when the file cannot be read.
  const ebs_ObjectPtr& ptr() const;
  // Whether there is an object, or a file that can be opened.
  bool isAccessible() const;
  // Loads the file, also again.
  void loadFile() const;
  // Reads an object of any class.
  esm_InStream& load(esm_InStream& inA) const;
  // Drops an object that can be loaded again; false when it cannot.
  bool unload() const;
  // Loads the object and prepares it. The file is forgotten: the object is written in its place from now on.
  void init() const;

 protected:
  void cloneObject();

 private:
  // Loading does not change what is referenced.
  mutable ebs_String fileNameE;
  mutable ebs_ObjectPtr ptrE;
  ebs_String directoryE;
};

// The same as a member that owns its object: copies own a clone.
class ebs_ObjectFRef : public ebs_ObjectFRPtr {
 public:
  ebs_ObjectFRef() = default;
  explicit ebs_ObjectFRef(const ebs_Object& objectA) { share(objectA.clone()); }
  ebs_ObjectFRef(const ebs_ObjectFRef& refA) : ebs_ObjectFRPtr(refA) { cloneObject(); }
  ebs_ObjectFRef(ebs_ObjectFRef&&) = default;

  ebs_ObjectFRef& operator=(const ebs_Object& objectA);
  ebs_ObjectFRef& operator=(const ebs_ObjectFRef& refA) { return *this = ebs_ObjectFRef(refA); }
  ebs_ObjectFRef& operator=(ebs_ObjectFRef&&) = default;

  static const ebs_ClassId& staticClassId();

  template <class Type>
  const Type& object() const {
    return ebs_cast<Type>(ptr(), "const ebs_Object& ebs_ObjectFRef::object( const ebs_ClassId& cidA ) const");
  }
  template <class Type>
  Type& object() {
    return ebs_cast<Type>(ptr(), "ebs_Object& ebs_ObjectFRef::object( const ebs_ClassId& cidA )");
  }

  esm_OutStream& write(esm_OutStream& outA) const;
  ebs_ObjectFRef& read(esm_InStream& inA);
};

// The form in which older modules hold a file reference:
//   data: vde_Detector ...    or    file = detector.emd
esm_InStream& ebs_readFileRefOld(esm_InStream& inA, ebs_ObjectFRPtr& ptrA);

// The first file of this name in the directories that an environment variable lists, separated by blanks or semicolons,
// which the process may access in the POSIX mode. An absolute name, or one that is not found, is returned as it is.
ebs_String ebs_findFile(const ebs_String& nameA, const char* envVarA = "ZQT_PATH", int32 accessModeA = 4,
                        bool* foundA = nullptr);

template <class Type>
Type& ebs_cast(const ebs_ObjectPtr& ptrA, const char* signatureA) {
  Type* const object = dynamic_cast<Type*>(ptrA.ptr());
  if (!object) ebs_refuseCast(ptrA.ptr(), Type::staticClassId(), signatureA);
  return *object;
}

// Refuses a stream whose last object is no Type. No object will do.
template <class Type>
void ebs_checkClass(const ebs_ObjectPtr& ptrA, esm_InStream& inA) {
  static_assert(ebs_hasIdentity<Type>);
  if (!ptrA || dynamic_cast<const Type*>(ptrA.ptr())) return;
  inA.error("an object of class '%s' stands in place of '%s'", ptrA->classId().name(), Type::staticClassId().name());
}

template <class Type>
ebs_RefTo<Type>& ebs_RefTo<Type>::share(const ebs_ObjectPtr& ptrA) {
  static_assert(ebs_hasIdentity<Type>);
  if (ptrA) ebs_cast<Type>(ptrA, "ebs_RefTo");
  refE.share(ptrA);
  return *this;
}

template <class Type>
ebs_RefTo<Type>& ebs_RefTo<Type>::read(esm_InStream& inA) {
  release();
  ebs_ObjectRef ref;
  ref.read(inA);
  ebs_checkClass<Type>(ref, inA);
  refE = std::move(ref);
  return *this;
}
