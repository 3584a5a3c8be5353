#pragma once

#include "foundation/ebs/ObjectCollection.h"
#include "images/eim/ByteImage.h"
#include "mathematics/ets/Maps.h"

// The score of a vector.

// What a kernel finds between the vector and a reference.
class vfs_KernelScalarMap : public ets_ScalarMap {
  ebs_CLASS(vfs_KernelScalarMap);

  void fields(ebs_Fields& fieldsA) override;
  float map(const ets_FloatVec& vecA) const override { return kernelE->relation(vecA, vecE); }

  ebs_RefTo<ets_ScalarRelation> kernelE;
  ets_FloatVec vecE;
};

// Tests one after another. From 0 on for vectors that pass all of them, by how much; below 0 for others, less the
// earlier they fail.
class vfs_CascadeMap : public ets_ScalarMap {
  ebs_CLASS(vfs_CascadeMap);

  void fields(ebs_Fields& fieldsA) override;
  float map(const ets_FloatVec& vecA) const override;

  ebs_ObjectArrOf<ets_ScalarMap> mapArrE;
  ebs_FloatArr thrArrE;  // what each must reach
};

// Looks the vector up in a picture of confidences, whose sides are two directions.
class vfs_Hist2DScalarMap : public ets_ScalarMap {
  ebs_CLASS(vfs_Hist2DScalarMap);

  void fields(ebs_Fields& fieldsA) override;
  float map(const ets_FloatVec& vecA) const override;

  ets_FloatVec vxE;
  ets_FloatVec vyE;
  float txE = 0;  // what lies in the middle of the picture, which goes from 1 below to 1 above
  float tyE = 0;
  eim_ByteImage confImageE;
};
