#include "cues/egc/Library.h"

#include "cues/enn/Library.h"
#include "cues/evc/Library.h"

ebs_Object* egc_create(uint32 classIdA) {
  ebs_Factory factory("egc", classIdA);
  return factory.object();
}

void egc_initLib() { static const ebs_Library library("egc", egc_create, {evc_initLib, enn_initLib}); }
