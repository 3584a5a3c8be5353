#include "tracking/epi/SharedItems.h"

void epi_SharedItem::fields(ebs_Fields& fieldsA) {
  ebs_Object::fields(fieldsA);
  fieldsA.version(100, staticClassId());
  fieldsA("name = ", nameE);
  fieldsA("maintenance name = ", maintenanceNameE);
  fieldsA("shared ref = ", sharedRefE);
}

void epi_SharedItem::init() const {
  if (sharedRefE) sharedRefE->init();
}

void epi_SharedItemManager::fields(ebs_Fields& fieldsA) {
  ebs_Object::fields(fieldsA);
  fieldsA.version(100, staticClassId());
  fieldsA("shared item list = ", sharedItemListE);
}

const epi_SharedItem* epi_SharedItemManager::find(const ebs_String& nameA) const {
  for (int32 i = 0; i < sharedItemListE.size(); ++i) {
    const epi_SharedItem& item = sharedItemListE[i].object<epi_SharedItem>();
    if (item.nameE == nameA) return &item;
  }
  return nullptr;
}
