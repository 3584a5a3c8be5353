#include "network_detectors/vbf/Library.h"

#include "images/eim/Library.h"
#include "tracking/vde/Library.h"

ebs_Object* vbf_create(uint32 classIdA) {
  ebs_Factory factory("vbf", classIdA);
  return factory.object();
}

void vbf_initLib() { static const ebs_Library library("vbf", vbf_create, {eim_initLib, vde_initLib}); }
