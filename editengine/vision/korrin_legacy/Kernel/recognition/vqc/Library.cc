#include "recognition/vqc/Library.h"

#include "foundation/vbs/Library.h"
#include "mathematics/vop/Library.h"
#include "recognition/vfr/Library.h"
#include "recognition/vpt/Library.h"
#include "recognition/vqc/Converter.h"
#include "recognition/vqc/VecMaps.h"

ebs_Object* vqc_create(uint32 classIdA) {
  ebs_Factory factory("vqc", classIdA);
  factory.make<vqc_AddVecMap>();
  factory.make<vqc_AdvancedCue>();
  factory.make<vqc_AdvancedRelator>();
  factory.make<vqc_Converter>();
  factory.make<vqc_Cue>();
  factory.make<vqc_CueCreator>();
  factory.make<vqc_Fd2AbsVecMap>();
  factory.make<vqc_IdentityVecMap>();
  factory.make<vqc_L2NormVecMap>();
  factory.make<vqc_PairAvgVecMap>();
  factory.make<vqc_PrjVecMap>();
  factory.make<vqc_Quantizer>();
  factory.make<vqc_Relator>();
  factory.make<vqc_ScaleVecMap>();
  factory.make<vqc_SubVecMap>();
  factory.make<vqc_VecMapArrChnVecMap>();
  factory.make<vqc_VecMapPrlArrVecMap>();
  return factory.object();
}

void vqc_initLib() {
  static const ebs_Library library("vqc", vqc_create, {vbs_initLib, vfr_initLib, vpt_initLib, vop_initLib});
}
