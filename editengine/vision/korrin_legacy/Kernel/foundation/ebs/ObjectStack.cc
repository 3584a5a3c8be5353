#include "foundation/ebs/ObjectStack.h"

ebs_ObjectStack::~ebs_ObjectStack() {
  if (sizeE == 0) return;
  ert_warning(
      "ebs_ObjectStack::~ebs_ObjectStack():\nStack is not empty at destruction.\nThis can be an indiaction for a stack "
      "leak.\nPlease check the code where this instance was used.\n");
}

void ebs_ObjectStack::fields(ebs_Fields& fieldsA) {
  ebs_Object::fields(fieldsA);
  fieldsA.version(100, staticClassId());
  fieldsA.block([&] {
    if (fieldsA.isText()) {
      fieldsA("arr =  ", arrE);
    } else {
      arrE.body(fieldsA);
    }
    fieldsA("size = ", sizeE);
    fieldsA("look ahead steps = ", lookAheadStepsE);
  });
  if (sizeE < 0 || sizeE > arrE.size()) {
    const int32 size = sizeE;
    sizeE = 0;
    fieldsA.error("void ebs_ObjectStack::fields( ebs_Fields& fieldsA ): size '%i' exceeds the slots", size);
  }
}

ebs_ObjectRef& ebs_ObjectStack::push() {
  if (sizeE == arrE.size()) arrE.append();
  return arrE[sizeE++];
}

ebs_Object& ebs_ObjectStack::pop(const ebs_ClassId& cidA) {
  if (sizeE == arrE.size()) arrE.append();
  const int64 end = std::min<int64>(arrE.size(), int64(sizeE) + 1 + lookAheadStepsE);
  int32 found = sizeE;
  while (found < end && !(arrE[found] && arrE[found]->isKindOf(cidA))) ++found;
  if (found < end) {
    std::swap(arrE[sizeE], arrE[found]);
  } else {
    arrE[sizeE].create(cidA);
  }
  return *arrE[sizeE++];
}

ebs_ObjectRef& ebs_ObjectStack::pop() {
  if (sizeE == 0) throw ert_Error("%s:\nStack is empty.", "ebs_ObjectRef& ebs_ObjectStack::pop()");
  return arrE[--sizeE];
}

void ebs_ObjectStack::pop(int32 sizeA) {
  if (sizeE < sizeA) {
    throw ert_Error("%s:\nStack size (%i) is smaller than sizeA (%i).", "void ebs_ObjectStack::pop( int32 sizeA )",
                    sizeE, sizeA);
  }
  sizeE -= sizeA;
}
