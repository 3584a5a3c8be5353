#include "recognition/vpt/Library.h"

#include "cues/evc/Library.h"
#include "foundation/vbs/Library.h"
#include "recognition/vpi/Library.h"
#include "tracking/vde/Library.h"

ebs_Object* vpt_create(uint32 classIdA) {
  ebs_Factory factory("vpt", classIdA);
  return factory.object();
}

void vpt_initLib() {
  static const ebs_Library library("vpt", vpt_create, {vbs_initLib, vde_initLib, vpi_initLib, evc_initLib});
}
