#include "recognition/vcs/Library.h"

#include "cues/evc/Library.h"
#include "recognition/vcs/Searchers.h"

ebs_Object* vcs_create(uint32 classIdA) {
  ebs_Factory factory("vcs", classIdA);
  factory.make<vcs_Exhaustive>();
  factory.make<vcs_RandomFlatCluster>();
  return factory.object();
}

void vcs_initLib() { static const ebs_Library library("vcs", vcs_create, {evc_initLib}); }
