#include "recognition/vcv/Library.h"

#include "foundation/vbs/Library.h"
#include "tracking/epi/Library.h"

ebs_Object* vcv_create(uint32 classIdA) {
  ebs_Factory factory("vcv", classIdA);
  return factory.object();
}

void vcv_initLib() { static const ebs_Library library("vcv", vcv_create, {epi_initLib, vbs_initLib}); }
