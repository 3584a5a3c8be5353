#include "patch_detectors/vpf/Library.h"

#include "network_detectors/vbf/Library.h"

ebs_Object* vpf_create(uint32 classIdA) {
  ebs_Factory factory("vpf", classIdA);
  return factory.object();
}

void vpf_initLib() { static const ebs_Library library("vpf", vpf_create, {vbf_initLib}); }
