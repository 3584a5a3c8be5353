#pragma once

#include "mathematics/ets/Points.h"
#include "mathematics/ets/Vectors.h"

// The operators that processing chains and trained models are made of. Each has one function, map, for its classes to
// override.

template <class Self, class Result, class Argument>
class ets_Map : public ebs_Object {
 public:
  virtual Result map(Argument argumentA) const = 0;

 protected:
  // == only asks whether the other object is a map of this kind.
  bool equals(const ebs_Object& objectA) const override { return objectA.isKindOf(Self::staticClassId()); }
};

// ets_FloatVec map(const ets_FloatVec& inVecA) const: projections, normalisations, matrices, networks.
class ets_VectorMap : public ets_Map<ets_VectorMap, ets_FloatVec, const ets_FloatVec&> {
  ebs_ABSTRACT_CLASS(ets_VectorMap);
};

// ets_Float2DVec map(const ets_Float2DVec& vecA) const: affine transforms and warps.
class ets_VectorMap2D : public ets_Map<ets_VectorMap2D, ets_Float2DVec, const ets_Float2DVec&> {
  ebs_ABSTRACT_CLASS(ets_VectorMap2D);
};

// ets_Float3DVec map(const ets_Float3DVec& vecA) const
class ets_VectorMap3D : public ets_Map<ets_VectorMap3D, ets_Float3DVec, const ets_Float3DVec&> {
  ebs_ABSTRACT_CLASS(ets_VectorMap3D);
};

// float map(const ets_FloatVec& vecA) const: a vector to its score.
class ets_ScalarMap : public ets_Map<ets_ScalarMap, float, const ets_FloatVec&> {
  ebs_ABSTRACT_CLASS(ets_ScalarMap);
};

// float map(float valA) const: a score to another, such as a calibration curve.
class ets_ScalarOperator : public ets_Map<ets_ScalarOperator, float, float> {
  ebs_ABSTRACT_CLASS(ets_ScalarOperator);
};

// bool map(float valA) const: a score to a decision.
class ets_FlagOperator : public ets_Map<ets_FlagOperator, bool, float> {
  ebs_ABSTRACT_CLASS(ets_FlagOperator);
};

// The likeness of two vectors, such as a kernel function.
class ets_ScalarRelation : public ebs_Object {
  ebs_ABSTRACT_CLASS(ets_ScalarRelation);

  virtual float relation(const ets_FloatVec& aA, const ets_FloatVec& bA) const = 0;
  // That of a vector with itself.
  virtual float selfRelation(const ets_FloatVec& vecA) const { return relation(vecA, vecA); }

 protected:
  bool equals(const ebs_Object& objectA) const override { return objectA.isKindOf(staticClassId()); }
};
