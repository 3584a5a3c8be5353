#include "patch_detectors/vcl/Library.h"

#include "tracking/vde/Library.h"

ebs_Object* vcl_create(uint32 classIdA) {
  ebs_Factory factory("vcl", classIdA);
  return factory.object();
}

void vcl_initLib() { static const ebs_Library library("vcl", vcl_create, {vde_initLib}); }
