#include "cues/enn/Library.h"

#include "mathematics/ets/Library.h"

ebs_Object* enn_create(uint32 classIdA) { return ebs_createOneOf<>("enn", classIdA); }

void enn_initLib() { static const ebs_Library library("enn", enn_create, {ets_initLib}); }
