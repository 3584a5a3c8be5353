#include "patch_detectors/vcf/Library.h"

#include "tracking/vde/Library.h"

ebs_Object* vcf_create(uint32 classIdA) {
  ebs_Factory factory("vcf", classIdA);
  return factory.object();
}

void vcf_initLib() { static const ebs_Library library("vcf", vcf_create, {vde_initLib}); }
