#pragma once

#include "mathematics/ets/BandedMats.h"

// Affine transforms x' = M x + t of vectors of any size. They start empty; without a translation they are the matrix
// alone.

template <class Self, class Mat>
class ets_TypedAlt : public ets_VectorMap {
 public:
  void fields(ebs_Fields& fieldsA) override {
    ebs_Object::fields(fieldsA);
    if (std::is_same_v<Mat, ets_FloatMat>) fieldsA.version(100, Self::staticClassId());
    fieldsA("mat = ", matE);
    fieldsA("vec = ", vecE);
  }
  void free() override {
    matE.free();
    vecE.free();
  }
  ets_FloatVec map(const ets_FloatVec& inVecA) const override { return matE.map(inVecA) + vecE; }

  Mat matE;
  ets_FloatVec vecE;
};

class ets_FloatAlt : public ets_TypedAlt<ets_FloatAlt, ets_FloatMat> {
  ebs_CLASS(ets_FloatAlt);
};

class ets_CompactAlt : public ets_TypedAlt<ets_CompactAlt, ets_CompactMat> {
  ebs_CLASS(ets_CompactAlt);
};

class ets_SparseAlt : public ets_TypedAlt<ets_SparseAlt, ets_SparseMat> {
  ebs_CLASS(ets_SparseAlt);
};
