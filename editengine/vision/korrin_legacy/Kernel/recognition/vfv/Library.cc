#include "recognition/vfv/Library.h"

#include "recognition/vfr/Library.h"

ebs_Object* vfv_create(uint32 classIdA) { return ebs_createOneOf<>("vfv", classIdA); }

void vfv_initLib() { static const ebs_Library library("vfv", vfv_create, {vfr_initLib}); }
