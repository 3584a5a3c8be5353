#include "cues/est/Library.h"

#include "mathematics/ets/Library.h"

ebs_Object* est_create(uint32 classIdA) { return ebs_createOneOf<>("est", classIdA); }

void est_initLib() { static const ebs_Library library("est", est_create, {ets_initLib}); }
