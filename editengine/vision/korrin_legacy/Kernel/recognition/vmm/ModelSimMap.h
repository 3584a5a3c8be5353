#pragma once

#include "foundation/ebs/Object.h"
#include "recognition/vcv/LogSizeMap.h"

// Calibrates the similarity to a model by the number of its templates. This one changes nothing.
class vmm_ModelSimMap : public ebs_Object {
  ebs_CLASS(vmm_ModelSimMap);

  virtual float map(float simA, double) const { return simA; }
  virtual float inverse(float simA, double) const { return simA; }
};

// Settings that would lead out of 0 to 1 are refused, on both ways.
class vmm_LogSizeSimMap : public vmm_ModelSimMap {
  ebs_CLASS(vmm_LogSizeSimMap);

  void fields(ebs_Fields& fieldsA) override;
  float map(float simA, double sizeA) const override { return mapE.map(simA, sizeA); }
  float inverse(float simA, double sizeA) const override { return mapE.inverse(simA, sizeA); }

  vcv_LogSizeMap mapE;
};
