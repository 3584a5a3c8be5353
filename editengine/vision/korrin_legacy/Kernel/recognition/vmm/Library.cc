#include "recognition/vmm/Library.h"

#include "cues/evc/Library.h"
#include "foundation/vbs/Library.h"
#include "recognition/vcv/Library.h"

ebs_Object* vmm_create(uint32 classIdA) {
  ebs_Factory factory("vmm", classIdA);
  return factory.object();
}

void vmm_initLib() { static const ebs_Library library("vmm", vmm_create, {evc_initLib, vbs_initLib, vcv_initLib}); }
