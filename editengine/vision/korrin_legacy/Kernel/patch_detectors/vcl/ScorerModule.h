#pragma once

#include "tracking/epi/Module.h"
#include "tracking/vde/Pose.h"

// All numbers that the modules before found out about a face, as ebs_FloatObjs under their names: tilt, pan, roll (in
// degrees), eye-dist, light-x, light-y, light-z, light-a, age, and the face's attributes.
void vcl_getAllAttributes(const epi_CommonDCR& dcrA, ebs_ObjectSSet& outSetA, vde_EulerConvention conventionA);

// Selects some of them as a vector. Each selection is an ebs_ObjectSSet:
//   "type"       ebs_StringObj: the name of the attribute
//   "map"        may be there: an ets_ScalarOperator, or an ebs_StringObj with the script of one
//   "default"    may be there: the float that stands for a missing attribute, without the map
// Throws for an attribute that is missing without a default.
ets_FloatVec vcl_attrVec(const ebs_ObjectSSet& attrSetA, const ebs_ObjectCollection& selectionA);

// Makes one score, such as the quality of a portrait, of what the modules before found out. It becomes the confidence
// and, under the score tag, an attribute.
class vcl_ScorerModule : public epi_Module {
  ebs_CLASS(vcl_ScorerModule);

  void fields(ebs_Fields& fieldsA) override;

  ebs_ObjectRef attrSelectionE;  // an ebs_ObjectCollection of selections
  ebs_ObjectRef scalarMapE;      // an ets_ScalarMap of their vector
  ebs_String scoreTagE;

 protected:
  void inProcess() const override;
};
