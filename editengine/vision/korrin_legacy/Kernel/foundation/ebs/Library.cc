#include "foundation/ebs/Library.h"

#include "foundation/ebs/Arrays.h"
#include "foundation/ebs/BoxedValues.h"
#include "foundation/ebs/ClassTables.h"
#include "foundation/ebs/IntAssoc.h"
#include "foundation/ebs/Jobs.h"
#include "foundation/ebs/ObjectCollection.h"
#include "foundation/ebs/ObjectSets.h"
#include "foundation/ebs/ObjectStack.h"
#include "foundation/ebs/String.h"
#include "foundation/ebs/Version.h"

ebs_Library::ebs_Library(const char* prefixA, ebs_CreateFPtr createFPtrA, std::initializer_list<void (*)()> neededA) {
  for (void (*const initLib)() : neededA) initLib();
  const ebs_ClassTable& table = ebs_classTable(prefixA);
  const auto registerLib = prefixA[0] == 'v' ? vbs_registerLib : ebs_registerLib;
  registerLib(table.libType, table.classes.data(), static_cast<int32>(table.classes.size()), createFPtrA);
}

void ebs_refuseToCreate(const char* prefixA, uint32 classIdA) {
  const std::span<const ebs_ClassId> classes = ebs_classTable(prefixA).classes;
  const uint32 index = classIdA & 4095;
  if (index >= classes.size()) {
    throw ert_Error(
        "ebs_Object* %s_create( uint32 classIdA ): cannot create class of type number '%u' class is not registred",
        prefixA, classIdA);
  }
  throw ert_Error("ebs_Object* %s_create( uint32 classIdA ): creation of class '%s' is disabled or not implemented",
                  prefixA, classes[index].name());
}

ebs_Object* ebs_create(uint32 classIdA) {
  return ebs_createOneOf<ebs_AbsPhaseArr, ebs_BoolArr, ebs_ByteArr, ebs_ComplexArr, ebs_DoubleArr, ebs_FloatArr,
                         ebs_FloatArrArr, ebs_FloatArrArrArr, ebs_IntArr, ebs_ShortArr, ebs_IntAssoc, ebs_ObjectList,
                         ebs_ObjectArr, ebs_FloatObj, ebs_IntObj, ebs_StringObj, ebs_StringListObj, ebs_BoolObj,
                         ebs_ObjectFList, ebs_DoubleObj, ebs_ObjectSet, ebs_CodeVersion, ebs_Int64Arr, ebs_StringArr,
                         ebs_Int64Obj, ebs_ObjectSSet, ebs_ObjectISet, ebs_Processor, ebs_CallbackProcessor,
                         ebs_ObjectStack>("ebs", classIdA);
}

void ebs_initLib() { static const ebs_Library library("ebs", ebs_create, {}); }
