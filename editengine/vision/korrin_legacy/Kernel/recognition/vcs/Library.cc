#include "recognition/vcs/Library.h"

#include "cues/evc/Library.h"

ebs_Object* vcs_create(uint32 classIdA) {
  ebs_Factory factory("vcs", classIdA);
  return factory.object();
}

void vcs_initLib() { static const ebs_Library library("vcs", vcs_create, {evc_initLib}); }
