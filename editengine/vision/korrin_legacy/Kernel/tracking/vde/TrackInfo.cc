#include "tracking/vde/TrackInfo.h"

void vde_TrackInfo::fields(ebs_Fields& fieldsA) {
  ebs_Object::fields(fieldsA);
  fieldsA.version(100, staticClassId());
  fieldsA("graph = ", graphE);
  fieldsA("id =    ", idE);
  fieldsA("conf = ", confE);
}

void vde_TrackInfoArr::fields(ebs_Fields& fieldsA) {
  ebs_Object::fields(fieldsA);
  fieldsA.version(100, staticClassId());
  fieldsA.lines(*this);
}
