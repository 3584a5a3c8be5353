#pragma once

#include "foundation/ebs/ObjectCollection.h"

// Objects that a module list holds for its members, which find them by name (epi_Module::sharedObject): several modules
// of a model can use one network or reference graph.

class epi_SharedItem : public ebs_Object {
  ebs_CLASS(epi_SharedItem);

  void fields(ebs_Fields& fieldsA) override;
  void init() const override;
  void free() override { *this = epi_SharedItem(); }

  ebs_String nameE;
  ebs_String maintenanceNameE;  // for those who make models
  ebs_ObjectRef sharedRefE;

 protected:
  bool equals(const ebs_Object& objectA) const override { return objectA.isKindOf(staticClassId()); }
};

class epi_SharedItemManager : public ebs_Object {
  ebs_CLASS(epi_SharedItemManager);

  void fields(ebs_Fields& fieldsA) override;
  void init() const override { sharedItemListE.init(); }
  void free() override { sharedItemListE.free(); }

  // The first item of this name; null when there is none.
  const epi_SharedItem* find(const ebs_String& nameA) const;

  ebs_ObjectList sharedItemListE;  // of epi_SharedItem

 protected:
  bool equals(const ebs_Object& objectA) const override { return objectA.isKindOf(staticClassId()); }
};
