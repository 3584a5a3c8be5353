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
  return ebs_createOneOf<vop_VecMapArrChnVecMap, vop_SubVecMap, vop_CubVecMap, vop_SquVecMap, vop_LinInterpSclOp,
                         vop_LogitSclOp, vop_VecMapPrlArrVecMap, vop_PrjVecMap, vop_L2NormVecMap, vop_PairAvgVecMap,
                         vop_AddVecMap, vop_ScaleVecMap, vop_IdentityVecMap, vop_Fd2AbsVecMap, vop_Fourier32ImgVecMap,
                         vop_EigenShapeMap, vop_ScriptSclOp, vop_LinSclMap, vop_SclMapSclOpChnSclMap, vop_ThrFlagOp,
                         vop_RangeFlagOp, vop_InsertNodesGraphOp>("vop", classIdA);
}

void vop_initLib() { static const ebs_Library library("vop", vop_create, {vbs_initLib, egp_initLib, eim_initLib}); }
