#include "cues/enn/Library.h"

#include "mathematics/ets/Library.h"

ebs_Object* enn_create(uint32 classIdA) {
  ebs_Factory factory("enn", classIdA);
  return factory.object();
}

void enn_initLib() { static const ebs_Library library("enn", enn_create, {ets_initLib}); }
