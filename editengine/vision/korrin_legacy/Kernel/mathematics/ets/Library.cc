#include "mathematics/ets/Library.h"

#include "mathematics/ets/Alt.h"
#include "mathematics/ets/FloatAlt.h"
#include "mathematics/ets/MapChains.h"

ebs_Object* ets_create(uint32 classIdA) {
  return ebs_createOneOf<ets_AbsPhaseVec, ets_ComplexVec, ets_DoubleVec, ets_Float2DMat, ets_Float2DVecArr,
                         ets_Float3DMat, ets_Float3DMatArr, ets_Float3DVecArr, ets_FloatMat, ets_FloatRect,
                         ets_FloatVec, ets_Int2DVecArr, ets_Int3DVecArr, ets_IntRect, ets_FloatAlt, ets_FloatVecArr,
                         ets_FloatRectObj, ets_Float2DAlt, ets_Float3DAlt, ets_SparseMat, ets_SparseAlt, ets_CompactVec,
                         ets_CompactMat, ets_CompactAlt, ets_Normalizer, ets_VectorMapArr, ets_VectorMap2DArr,
                         ets_DoubleVecArr, ets_DoubleMat, ets_Triangle3D>("ets", classIdA);
}

void ets_initLib() { static const ebs_Library library("ets", ets_create, {ebs_initLib}); }
