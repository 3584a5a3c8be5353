#include "recognition/vfv/Library.h"

#include "recognition/vfr/Library.h"

ebs_Object* vfv_create(uint32 classIdA) {
  ebs_Factory factory("vfv", classIdA);
  return factory.object();
}

void vfv_initLib() { static const ebs_Library library("vfv", vfv_create, {vfr_initLib}); }
