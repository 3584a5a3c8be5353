#include "recognition/vcs/Library.h"

#include "cues/evc/Library.h"

ebs_Object* vcs_create(uint32 classIdA) { return ebs_createOneOf<>("vcs", classIdA); }

void vcs_initLib() { static const ebs_Library library("vcs", vcs_create, {evc_initLib}); }
