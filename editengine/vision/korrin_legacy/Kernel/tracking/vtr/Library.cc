#include "tracking/vtr/Library.h"

#include "cues/egc/Library.h"
#include "tracking/epi/Library.h"
#include "tracking/vde/Library.h"

ebs_Object* vtr_create(uint32 classIdA) {
  ebs_Factory factory("vtr", classIdA);
  return factory.object();
}

void vtr_initLib() { static const ebs_Library library("vtr", vtr_create, {epi_initLib, egc_initLib, vde_initLib}); }
