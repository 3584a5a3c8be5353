#include "recognition/vcr/Library.h"

#include "cues/evc/Library.h"
#include "foundation/vbs/Library.h"

ebs_Object* vcr_create(uint32 classIdA) {
  ebs_Factory factory("vcr", classIdA);
  return factory.object();
}

void vcr_initLib() { static const ebs_Library library("vcr", vcr_create, {evc_initLib, vbs_initLib}); }
