#include "recognition/vqc/Library.h"

#include "foundation/vbs/Library.h"
#include "mathematics/vop/Library.h"
#include "recognition/vfr/Library.h"
#include "recognition/vpt/Library.h"

ebs_Object* vqc_create(uint32 classIdA) {
  ebs_Factory factory("vqc", classIdA);
  return factory.object();
}

void vqc_initLib() {
  static const ebs_Library library("vqc", vqc_create, {vbs_initLib, vfr_initLib, vpt_initLib, vop_initLib});
}
