#include "tracking/epi/GeneralModule.h"

#include "foundation/ebs/Fields.h"

void epi_GeneralModule::fields(ebs_Fields& fieldsA) {
  if (fieldsA.writing()) {
    // Without a module its own class, so that there is something to read.
    if (moduleE) {
      fieldsA.out() << *moduleE;
    } else {
      ebs_Object::fields(fieldsA);
    }
    return;
  }
  free();
  if (ebs_ClassId().peek(fieldsA.in()) == staticClassId()) {
    ebs_Object::fields(fieldsA);
  } else {
    epi_ModulePtr module;
    module.load(fieldsA.in());
    moduleE.share(module);
  }
}

void epi_GeneralModule::init() const {
  if (moduleE) moduleE->init();
}

void epi_GeneralModule::freeWorkMemory() {
  if (moduleE) moduleE->freeWorkMemory();
}

const void* epi_GeneralModule::execute(const ebs_String& commandA, const void* argPtrA) {
  return module() ? module()->execute(commandA, argPtrA) : epi_Module::execute(commandA, argPtrA);
}

ebs_ObjectPtr epi_GeneralModule::execute(const ebs_String& commandA, const ebs_ObjectList& objectListA) {
  return module() ? module()->execute(commandA, objectListA) : epi_Module::execute(commandA, objectListA);
}

bool epi_GeneralModule::canExecute(const ebs_String& commandA) const {
  return module() && module()->canExecute(commandA);
}

void epi_GeneralModule::inProcess() const {
  if (!module()) return;
  module()->setParent(this);
  module()->setGraphicsPtr(graphicsPtr());
  module()->in(dcr());
}

void epi_GeneralModule::outProcess() const {
  if (module()) dcr() = module()->out();
}

bool epi_GeneralModule::convertFrom(const ebs_Object& objectA) {
  if (!objectA.isKindOf(epi_Module::staticClassId())) return false;
  moduleE = objectA;
  return true;
}
