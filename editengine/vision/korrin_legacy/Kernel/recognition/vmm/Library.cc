#include "recognition/vmm/Library.h"

#include "cues/evc/Library.h"
#include "foundation/vbs/Library.h"
#include "recognition/vcv/Library.h"
#include "recognition/vmm/WgtModel.h"

ebs_Object* vmm_create(uint32 classIdA) {
  ebs_Factory factory("vmm", classIdA);
  factory.make<vmm_LogSizeSimMap>();
  factory.make<vmm_ModelSimMap>();
  factory.make<vmm_WgtCue>();
  factory.make<vmm_WgtModel>();
  factory.make<vmm_WgtModelManager>();
  return factory.object();
}

void vmm_initLib() { static const ebs_Library library("vmm", vmm_create, {evc_initLib, vbs_initLib, vcv_initLib}); }
