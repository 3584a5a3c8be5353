#include "foundation/ebs/ObjectCollection.h"

#include "foundation/ebs/Nesting.h"

namespace {

// Reads elements up to the word, or to the end of the data.
template <class List>
void readUntil(const char* endA, esm_InStream& inA, List& listA) {
  while (!inA.check(endA) && !inA.atEnd()) inA >> listA.append();
}

template <class List>
void readCounted(esm_InStream& inA, List& listA) {
  for (int32 count = inA.readCount(); count > 0; --count) inA >> listA.append();
}

template <class List>
void writeList(ebs_Fields& fieldsA, List& listA) {
  listA.ebs_Object::fields(fieldsA);
  if (!fieldsA.isText()) fieldsA.out() << listA.size();
  for (int32 i = 0; i < listA.size(); ++i) fieldsA.text("\n").value(listA[i]);
  fieldsA.text("\nend_of_list\n");
}

// Reads a list, or what may stand in its place.
template <class List>
void readList(ebs_Fields& fieldsA, List& listA) {
  esm_InStream& in = fieldsA.in();
  ebs_ClassId cid;
  cid.peek(in);
  if (cid.id() == 0 && in.isText()) {
    ebs_StringListObj fileNames;
    fileNames.listE.readLines(in);
    listA = fileNames;
    return;
  }
  if (cid.id() != 0 && !cid.isKindOf(List::staticClassId())) {
    listA = ebs_ObjectRef().read(in).template object<ebs_Object>();
    return;
  }
  listA.ebs_Object::fields(fieldsA);
  listA.clear();
  if (!in.isText()) {
    readCounted(in, listA);
  } else if (in.check("load")) {
    const ebs_Nesting nesting(ebs_Nesting::FILES);
    ebs_String name;
    in >> name;
    listA.readFile(ebs_findFile(name).c_str());
  } else {
    readUntil(in.check("{") ? "}" : "end_of_list", in, listA);
  }
}

}  // namespace

const ebs_Object& ebs_ObjectCollection::object(int32 indexA) const {
  return ebs_cast<ebs_Object>(element(indexA), "const ebs_Object& ebs_ObjectCollection::object( int32 indexA ) const");
}

ebs_Object& ebs_ObjectCollection::object(int32 indexA) {
  return ebs_cast<ebs_Object>(element(indexA), "ebs_Object& ebs_ObjectCollection::object( int32 indexA )");
}

int32 ebs_ObjectCollection::index(const ebs_Object&) const {
  throw ert_NotImplementedError(
      "int32 ebs_ObjectCollection::index( const ebs_Object& ) const: function is not implemented in %s",
      classId().name());
}

int32 ebs_ObjectCollection::classCount(const ebs_ClassId& cidA) const {
  int32 count = 0;
  for (int32 i = 0; i < size(); ++i) count += element(i) && element(i)->isKindOf(cidA);
  return count;
}

int32 ebs_ObjectCollection::classIndex(const ebs_ClassId& cidA, int32 nA) const {
  for (int32 i = 0; i < size(); ++i) {
    if (element(i) && element(i)->isKindOf(cidA) && nA-- == 0) return i;
  }
  return size();
}

void ebs_ObjectCollection::unload(int32 indexA, bool recursiveA) {
  if (!recursiveA) return;
  if (auto* const collection = dynamic_cast<ebs_ObjectCollection*>(element(indexA).ptr())) {
    for (int32 i = 0; i < collection->size(); ++i) collection->unload(i, true);
  }
}

ebs_Object& ebs_ObjectCollection::copy(const ebs_Object& objectA) {
  if (!objectA.isKindOf(classId())) {
    throw ert_Error("ebs_Object& %s::copy( const ebs_Object& objectA ): cannot convert class '%s&' into '%s&'",
                    classId().name(), objectA.classId().name(), classId().name());
  }
  return *this = objectA;
}

void ebs_ObjectCollection::init() const {
  for (int32 i = 0; i < size(); ++i) {
    if (element(i)) element(i)->init();
  }
}

bool ebs_ObjectCollection::equals(const ebs_Object& objectA) const {
  const auto* const other = dynamic_cast<const ebs_ObjectCollection*>(&objectA);
  if (!other || !objectA.isKindOf(classId()) || size() != other->size()) return false;
  for (int32 i = 0; i < size(); ++i) {
    if (!(ebs_ObjectRef().share(element(i)) == ebs_ObjectRef().share(other->element(i)))) return false;
  }
  return true;
}

void ebs_ObjectRefs::freeWorkMemory() {
  for (int32 i = 0; i < size(); ++i) {
    if ((*this)[i]) (*this)[i]->freeWorkMemory();
  }
}

void ebs_ObjectRefs::assign(const ebs_ObjectCollection& collectionA, ebs_CopyMode modeA) {
  if (this == &collectionA) return;
  resize(collectionA.size());
  for (int32 i = 0; i < size(); ++i) {
    const ebs_ObjectPtr object = collectionA.objectPtr(i);
    (*this)[i].share(object && modeA == ebs_CLONE ? object->clone() : object);
  }
}

void ebs_ObjectArr::fields(ebs_Fields& fieldsA) {
  ebs_Object::fields(fieldsA);
  body(fieldsA);
}

void ebs_ObjectArr::body(ebs_Fields& fieldsA) {
  if (fieldsA.writing()) {
    fieldsA.text("size = ").out() << size();
    fieldsA.text("\n");
    for (int32 i = 0; i < size(); ++i) fieldsA.value((*this)[i]).text("\n");
    return;
  }
  esm_InStream& in = fieldsA.in();
  clear();
  if (!in.isText() || in.check("size =")) {
    readCounted(in, *this);
  } else {
    readUntil(in.check("{") ? "}" : "end_of_list", in, *this);
  }
}

void ebs_ObjectArr::create(const ebs_ClassId& cidA) {
  for (int32 i = 0; i < size(); ++i) (*this)[i].create(cidA);
}

void ebs_ObjectArr::select(const ebs_ObjectCollection& collectionA, const ebs_IntArr& indexArrA) {
  ert_TmplList<ebs_ObjectRef> selected;  // the collection may be this one
  for (const int32 index : indexArrA) selected.append().share(collectionA.objectPtr(index));
  ert_TmplList::operator=(std::move(selected));
}

bool ebs_ObjectArr::convertFrom(const ebs_Object& objectA) {
  const auto* const list = dynamic_cast<const ebs_ObjectList*>(&objectA);
  if (list) assign(*list);
  return list != nullptr;
}

void ebs_ObjectList::fields(ebs_Fields& fieldsA) {
  fieldsA.writing() ? writeList(fieldsA, *this) : readList(fieldsA, *this);
}

int32 ebs_ObjectList::index(const ebs_Object& objectA) const {
  int32 i = 0;
  while (i < size() && (*this)[i].ptr() != &objectA) ++i;
  return i;
}

bool ebs_ObjectList::convertFrom(const ebs_Object& objectA) {
  if (dynamic_cast<const ebs_ObjectArr*>(&objectA) || dynamic_cast<const ebs_ObjectFList*>(&objectA)) {
    assign(dynamic_cast<const ebs_ObjectCollection&>(objectA));
    return true;
  }
  if (!dynamic_cast<const ebs_StringListObj*>(&objectA)) return false;
  ebs_ObjectFList files;
  files = objectA;
  assign(files);
  return true;
}

void ebs_ObjectFList::fields(ebs_Fields& fieldsA) {
  fieldsA.writing() ? writeList(fieldsA, *this) : readList(fieldsA, *this);
}

ebs_ObjectPtr ebs_ObjectFList::objectPtr(int32 indexA) const {
  const ebs_ObjectFRPtr reference = (*this)[indexA];
  return reference.ptr();
}

void ebs_ObjectFList::unload(int32 indexA, bool recursiveA) {
  if (!(*this)[indexA].unload()) ebs_ObjectCollection::unload(indexA, recursiveA);
}

void ebs_ObjectFList::init() const {
  for (int32 i = 0; i < size(); ++i) (*this)[i].init();
}

bool ebs_ObjectFList::convertFrom(const ebs_Object& objectA) {
  if (const auto* const list = dynamic_cast<const ebs_ObjectList*>(&objectA)) {
    clear();
    for (int32 i = 0; i < list->size(); ++i) append().share(ebs_ObjectRef((*list)[i]));
    return true;
  }
  const auto* const names = dynamic_cast<const ebs_StringListObj*>(&objectA);
  if (!names) return false;
  clear();
  for (int32 i = 0; i < names->listE.size(); ++i) append().setFile(names->listE[i]);
  return true;
}
