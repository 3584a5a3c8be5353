#pragma once

#include "foundation/ebs/ObjectRef.h"
#include "tracking/epi/Module.h"

// Wraps a module of any class, or none, and passes everything on to it. Also takes any module: it then wraps a copy. In
// a stream stands the module itself, so that reading gives its class back.
class epi_GeneralModule : public epi_Module {
  ebs_CLASS(epi_GeneralModule);

  epi_GeneralModule() { processApprovedOnlyE = false; }

  void fields(ebs_Fields& fieldsA) override;
  void init() const override;
  void free() override { moduleE.release(); }
  void freeWorkMemory() override;

  const void* execute(const ebs_String& commandA, const void* argPtrA) override;
  ebs_ObjectPtr execute(const ebs_String& commandA, const ebs_ObjectList& objectListA) override;
  bool canExecute(const ebs_String& commandA) const override;

  ebs_ObjectRef moduleE;

 protected:
  void inProcess() const override;
  void outProcess() const override;
  bool convertFrom(const ebs_Object& objectA) override;

 private:
  // Null when there is none.
  epi_Module* module() const { return dynamic_cast<epi_Module*>(moduleE.ptr()); }
};
