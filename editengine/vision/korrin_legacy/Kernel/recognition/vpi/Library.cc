#include "recognition/vpi/Library.h"

#include "foundation/vbs/Library.h"
#include "images/eim/Library.h"

ebs_Object* vpi_create(uint32 classIdA) {
  ebs_Factory factory("vpi", classIdA);
  return factory.object();
}

void vpi_initLib() { static const ebs_Library library("vpi", vpi_create, {vbs_initLib, eim_initLib}); }
