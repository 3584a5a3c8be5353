#include "recognition/vgc/Library.h"

#include "foundation/vbs/Library.h"
#include "recognition/vfr/Library.h"

ebs_Object* vgc_create(uint32 classIdA) {
  ebs_Factory factory("vgc", classIdA);
  return factory.object();
}

void vgc_initLib() { static const ebs_Library library("vgc", vgc_create, {vbs_initLib, vfr_initLib}); }
