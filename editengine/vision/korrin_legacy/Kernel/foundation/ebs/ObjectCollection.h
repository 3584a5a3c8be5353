#pragma once

#include "foundation/ebs/Arrays.h"
#include "foundation/ebs/ObjectRef.h"
#include "foundation/ert/TmplList.h"

// Containers of objects of any class. They own their objects: copies hold clones, which is also what assignment makes.
// An object keeps its address while others are added and removed. Positions are not checked.

enum ebs_CopyMode { ebs_CLONE = 0, ebs_SHARE = 1 };

class ebs_ObjectCollection : public ebs_Object {
  ebs_ABSTRACT_CLASS(ebs_ObjectCollection);

  ebs_ObjectCollection() = default;
  ebs_ObjectCollection(const ebs_ObjectCollection&) = default;

  virtual int32 size() const = 0;
  // Throws when the element is empty.
  const ebs_Object& object(int32 indexA) const;
  ebs_Object& object(int32 indexA);
  // Empty when the element is.
  virtual ebs_ObjectPtr objectPtr(int32 indexA) const { return element(indexA); }
  const ebs_ClassId& objectClassId(int32 indexA) const { return object(indexA).classId(); }
  // The first position of this very object; size() when it is not there. Not every container knows.
  virtual int32 index(const ebs_Object& objectA) const;

  // How many objects are of the class or derived from it, and the position of the one that follows nA others of them;
  // size() when there are fewer.
  int32 classCount(const ebs_ClassId& cidA) const;
  int32 classIndex(const ebs_ClassId& cidA, int32 nA) const;

  // Gives the object at the position the value of objectA.
  void put(int32 indexA, const ebs_Object& objectA) { putElement(indexA, objectA); }
  // Drops objects that can be loaded again from their files: the one at the position, or those in a collection there.
  virtual void unload(int32 indexA, bool recursiveA);

  ebs_Object& copy(const ebs_Object& objectA) override;
  void init() const override;

 protected:
  // The pointer at the position, with its object loaded.
  virtual const ebs_ObjectPtr& element(int32 indexA) const = 0;
  virtual void putElement(int32 indexA, const ebs_Object& objectA) { object(indexA) = objectA; }
  // Whether the other is of this class and has equal objects in the same order. Other fields don't count.
  bool equals(const ebs_Object& objectA) const override;
};

// What the containers of references have in common. The reference at a position is container[ i ].
class ebs_ObjectRefs : public ebs_ObjectCollection, public ert_TmplList<ebs_ObjectRef> {
 public:
  int32 size() const override { return ert_TmplList::size(); }
  void free() override { clear(); }
  void freeWorkMemory() override;

  using ert_TmplList::append;
  // A clone of the object, as the last element.
  ebs_ObjectRef& append(const ebs_Object& objectA) { return append(ebs_ObjectRef(objectA)); }

  // Takes all elements of the collection, as clones or as the same objects.
  void assign(const ebs_ObjectCollection& collectionA, ebs_CopyMode modeA = ebs_CLONE);

 protected:
  const ebs_ObjectPtr& element(int32 indexA) const override { return (*this)[indexA]; }
};

// size = 2
// ebs_ObjectRef to ...
// ebs_ObjectRef to ...
//
// Texts may also list the references without a size, between braces or up to "end_of_list". Also takes the objects of
// an ebs_ObjectList.
class ebs_ObjectArr : public ebs_ObjectRefs {
  ebs_CLASS(ebs_ObjectArr, ":");

  void fields(ebs_Fields& fieldsA) override;
  // The fields without the class identity.
  void body(ebs_Fields& fieldsA);

  using ebs_ObjectRefs::size;
  // New elements are empty.
  void size(int32 sizeA) { resize(sizeA); }
  // Makes every element a new object of the class.
  void create(const ebs_ClassId& cidA);
  // Refers to the objects of the collection at the given positions.
  void select(const ebs_ObjectCollection& collectionA, const ebs_IntArr& indexArrA);

 protected:
  // Replaces an object of another class, or none, by a clone.
  void putElement(int32 indexA, const ebs_Object& objectA) override { (*this)[indexA].put(objectA); }
  bool convertFrom(const ebs_Object& objectA) override;
};

// An ebs_ObjectArr whose elements are of the class Type, or empty; checked when it is read or assigned, as ebs_RefTo
// is.
template <class Type>
class ebs_ObjectArrOf {
 public:
  int32 size() const { return arrE.size(); }
  // New elements are empty.
  void size(int32 sizeA) { arrE.size(sizeA); }
  void clear() { arrE.clear(); }

  // Throws when the element is empty.
  const Type& operator[](int32 indexA) const { return *required(indexA); }
  Type& operator[](int32 indexA) { return *required(indexA); }
  // Null when the element is empty.
  const Type* ptr(int32 indexA) const { return static_cast<const Type*>(arrE[indexA].ptr()); }
  Type* ptr(int32 indexA) { return static_cast<Type*>(arrE[indexA].ptr()); }

  // A clone of the object, as the last element.
  Type& append(const Type& objectA) { return static_cast<Type&>(*arrE.append(objectA)); }
  // The object itself, as the last element.
  void share(const ert_TmplPtr<Type>& ptrA) { arrE.append().share(ebs_ObjectPtr(ptrA)); }
  // The same in the place of an element.
  void share(int32 indexA, const ert_TmplPtr<Type>& ptrA) { arrE[indexA].share(ebs_ObjectPtr(ptrA)); }
  // Takes clones of all elements. Throws when one is no Type.
  ebs_ObjectArrOf& operator=(const ebs_ObjectCollection& collectionA);
  // For functions that take objects of any class.
  const ebs_ObjectArr& objects() const { return arrE; }

  esm_OutStream& write(esm_OutStream& outA) const { return arrE.write(outA); }
  esm_InStream& read(esm_InStream& inA);

 private:
  Type* required(int32 indexA) const {
    Type* const object = static_cast<Type*>(arrE[indexA].ptr());
    if (!object) ebs_refuseCast(nullptr, Type::staticClassId(), "ebs_ObjectArrOf");
    return object;
  }

  ebs_ObjectArr arrE;
};

// ebs_ObjectRef to ...
// ebs_ObjectRef to ...
// end_of_list
//
// Texts may give the references between braces, or load "file". Where a list is expected, a stream may also hold an
// object of a class that the list takes (below), or, in text, nothing but names of files, one in each line. Also takes
// the objects of an ebs_ObjectArr or ebs_ObjectFList, and those in the files that an ebs_StringListObj names.
class ebs_ObjectList : public ebs_ObjectRefs {
  ebs_CLASS(ebs_ObjectList, ":");

  void fields(ebs_Fields& fieldsA) override;
  int32 index(const ebs_Object& objectA) const override;

 protected:
  bool convertFrom(const ebs_Object& objectA) override;
};

// A list of objects that stay in their files until they are needed. Its stream has the form of an ebs_ObjectList, with
// file names in place of references. Also takes the objects of an ebs_ObjectList, and the file names of an
// ebs_StringListObj.
class ebs_ObjectFList : public ebs_ObjectCollection, public ert_TmplList<ebs_ObjectFRef> {
  ebs_CLASS(ebs_ObjectFList, ":");

  void fields(ebs_Fields& fieldsA) override;
  int32 size() const override { return ert_TmplList::size(); }
  // An object that had to be loaded for this is not kept in the list.
  ebs_ObjectPtr objectPtr(int32 indexA) const override;
  void unload(int32 indexA, bool recursiveA) override;
  // Loads all objects. They are written in place of their file names from now on.
  void init() const override;
  void free() override { clear(); }

 protected:
  const ebs_ObjectPtr& element(int32 indexA) const override { return (*this)[indexA].ptr(); }
  bool convertFrom(const ebs_Object& objectA) override;
};

template <class Type>
ebs_ObjectArrOf<Type>& ebs_ObjectArrOf<Type>::operator=(const ebs_ObjectCollection& collectionA) {
  static_assert(ebs_hasIdentity<Type>);
  for (int32 i = 0; i < collectionA.size(); ++i) {
    if (const ebs_ObjectPtr object = collectionA.objectPtr(i)) ebs_cast<Type>(object, "ebs_ObjectArrOf");
  }
  arrE.assign(collectionA);
  return *this;
}

template <class Type>
esm_InStream& ebs_ObjectArrOf<Type>::read(esm_InStream& inA) {
  ebs_ObjectArr arr;
  inA >> arr;
  for (int32 i = 0; i < arr.size(); ++i) ebs_checkClass<Type>(arr[i], inA);
  arrE = std::move(arr);
  return inA;
}
