#include "recognition/vfs/Library.h"

#include "cues/est/Library.h"
#include "foundation/vbs/Library.h"
#include "tracking/epi/Library.h"

ebs_Object* vfs_create(uint32 classIdA) { return ebs_createOneOf<>("vfs", classIdA); }

void vfs_initLib() { static const ebs_Library library("vfs", vfs_create, {vbs_initLib, epi_initLib, est_initLib}); }
