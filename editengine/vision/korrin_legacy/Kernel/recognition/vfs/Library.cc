#include "recognition/vfs/Library.h"

#include "cues/est/Library.h"
#include "foundation/vbs/Library.h"
#include "tracking/epi/Library.h"

ebs_Object* vfs_create(uint32 classIdA) {
  ebs_Factory factory("vfs", classIdA);
  return factory.object();
}

void vfs_initLib() { static const ebs_Library library("vfs", vfs_create, {vbs_initLib, epi_initLib, est_initLib}); }
