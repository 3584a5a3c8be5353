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

ebs_Object* ebs_Factory::object() const {
  if (objectE) return objectE;
  const std::span<const ebs_ClassId> classes = ebs_classTable(prefixE).classes;
  const uint32 index = classIdE & 4095;
  if (index >= classes.size()) {
    throw ert_Error(
        "ebs_Object* %s_create( uint32 classIdA ): cannot create class of type number '%u' class is not registred",
        prefixE, classIdE);
  }
  throw ert_Error("ebs_Object* %s_create( uint32 classIdA ): creation of class '%s' is disabled or not implemented",
                  prefixE, classes[index].name());
}

ebs_Object* ebs_create(uint32 classIdA) {
  ebs_Factory factory("ebs", classIdA);
  factory.make<ebs_AbsPhaseArr>();
  factory.make<ebs_BoolArr>();
  factory.make<ebs_BoolObj>();
  factory.make<ebs_ByteArr>();
  factory.make<ebs_CallbackProcessor>();
  factory.make<ebs_CodeVersion>();
  factory.make<ebs_ComplexArr>();
  factory.make<ebs_DoubleArr>();
  factory.make<ebs_DoubleObj>();
  factory.make<ebs_FloatArr>();
  factory.make<ebs_FloatArrArr>();
  factory.make<ebs_FloatArrArrArr>();
  factory.make<ebs_FloatObj>();
  factory.make<ebs_Int64Arr>();
  factory.make<ebs_Int64Obj>();
  factory.make<ebs_IntArr>();
  factory.make<ebs_IntAssoc>();
  factory.make<ebs_IntObj>();
  factory.make<ebs_ObjectArr>();
  factory.make<ebs_ObjectFList>();
  factory.make<ebs_ObjectISet>();
  factory.make<ebs_ObjectList>();
  factory.make<ebs_ObjectSSet>();
  factory.make<ebs_ObjectSet>();
  factory.make<ebs_ObjectStack>();
  factory.make<ebs_Processor>();
  factory.make<ebs_ShortArr>();
  factory.make<ebs_StringArr>();
  factory.make<ebs_StringListObj>();
  factory.make<ebs_StringObj>();
  return factory.object();
}

void ebs_initLib() { static const ebs_Library library("ebs", ebs_create, {}); }
