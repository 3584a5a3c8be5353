#include "foundation/ebs/DataCarrier.h"

void ebs_DataCarrier::fields(ebs_Fields& fieldsA) {
  ebs_Object::fields(fieldsA);
  fieldsA("status = ", statusE);
}

void ebs_DataCarrier::inheritStatus(const ebs_DataCarrier& carrierA) {
  statusE = carrierA.statusE;
  statusE.setBit(30, !approved());
}
