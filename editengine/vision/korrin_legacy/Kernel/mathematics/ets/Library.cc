#include "mathematics/ets/Library.h"

#include "mathematics/ets/Alt.h"
#include "mathematics/ets/FloatAlt.h"
#include "mathematics/ets/MapChains.h"

ebs_Object* ets_create(uint32 classIdA) {
  ebs_Factory factory("ets", classIdA);
  factory.make<ets_AbsPhaseVec>();
  factory.make<ets_CompactAlt>();
  factory.make<ets_CompactMat>();
  factory.make<ets_CompactVec>();
  factory.make<ets_ComplexVec>();
  factory.make<ets_DoubleMat>();
  factory.make<ets_DoubleVec>();
  factory.make<ets_DoubleVecArr>();
  factory.make<ets_Float2DAlt>();
  factory.make<ets_Float2DMat>();
  factory.make<ets_Float2DVecArr>();
  factory.make<ets_Float3DAlt>();
  factory.make<ets_Float3DMat>();
  factory.make<ets_Float3DMatArr>();
  factory.make<ets_Float3DVecArr>();
  factory.make<ets_FloatAlt>();
  factory.make<ets_FloatMat>();
  factory.make<ets_FloatRect>();
  factory.make<ets_FloatRectObj>();
  factory.make<ets_FloatVec>();
  factory.make<ets_FloatVecArr>();
  factory.make<ets_Int2DVecArr>();
  factory.make<ets_Int3DVecArr>();
  factory.make<ets_IntRect>();
  factory.make<ets_Normalizer>();
  factory.make<ets_SparseAlt>();
  factory.make<ets_SparseMat>();
  factory.make<ets_Triangle3D>();
  factory.make<ets_VectorMap2DArr>();
  factory.make<ets_VectorMapArr>();
  return factory.object();
}

void ets_initLib() { static const ebs_Library library("ets", ets_create, {ebs_initLib}); }
