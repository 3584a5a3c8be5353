#include "mathematics/vop/Library.h"

#include "foundation/vbs/Library.h"
#include "images/eim/Library.h"
#include "mathematics/egp/Library.h"
#include "mathematics/vop/EigenShapeMap.h"
#include "mathematics/vop/InsertNodesGraphOp.h"
#include "mathematics/vop/SclOps.h"
#include "mathematics/vop/ScriptSclOp.h"
#include "mathematics/vop/SpectrumMaps.h"
#include "mathematics/vop/VecMaps.h"

ebs_Object* vop_create(uint32 classIdA) {
  ebs_Factory factory("vop", classIdA);
  factory.make<vop_AddVecMap>();
  factory.make<vop_CubVecMap>();
  factory.make<vop_EigenShapeMap>();
  factory.make<vop_Fd2AbsVecMap>();
  factory.make<vop_Fourier32ImgVecMap>();
  factory.make<vop_IdentityVecMap>();
  factory.make<vop_InsertNodesGraphOp>();
  factory.make<vop_L2NormVecMap>();
  factory.make<vop_LinInterpSclOp>();
  factory.make<vop_LinSclMap>();
  factory.make<vop_LogitSclOp>();
  factory.make<vop_PairAvgVecMap>();
  factory.make<vop_PrjVecMap>();
  factory.make<vop_RangeFlagOp>();
  factory.make<vop_ScaleVecMap>();
  factory.make<vop_SclMapSclOpChnSclMap>();
  factory.make<vop_ScriptSclOp>();
  factory.make<vop_SquVecMap>();
  factory.make<vop_SubVecMap>();
  factory.make<vop_ThrFlagOp>();
  factory.make<vop_VecMapArrChnVecMap>();
  factory.make<vop_VecMapPrlArrVecMap>();
  return factory.object();
}

void vop_initLib() { static const ebs_Library library("vop", vop_create, {vbs_initLib, egp_initLib, eim_initLib}); }
