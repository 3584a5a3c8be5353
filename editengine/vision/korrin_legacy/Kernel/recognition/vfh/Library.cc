#include "recognition/vfh/Library.h"

#include "recognition/vfr/Library.h"
#include "recognition/vfs/Library.h"
#include "tracking/epi/Library.h"

ebs_Object* vfh_create(uint32 classIdA) {
  ebs_Factory factory("vfh", classIdA);
  return factory.object();
}

void vfh_initLib() { static const ebs_Library library("vfh", vfh_create, {vfr_initLib, vfs_initLib, epi_initLib}); }
