#include "cues/est/Library.h"

#include "mathematics/ets/Library.h"

ebs_Object* est_create(uint32 classIdA) {
  ebs_Factory factory("est", classIdA);
  return factory.object();
}

void est_initLib() { static const ebs_Library library("est", est_create, {ets_initLib}); }
