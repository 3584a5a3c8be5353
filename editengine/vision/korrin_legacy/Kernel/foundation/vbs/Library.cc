#include "foundation/vbs/Library.h"

ebs_Object* vbs_create(uint32 classIdA) {
  ebs_Factory factory("vbs", classIdA);
  return factory.object();
}

void vbs_initLib() { static const ebs_Library library("vbs", vbs_create, {ebs_initLib}); }
