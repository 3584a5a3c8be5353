#pragma once

#include "foundation/ebs/ObjectRef.h"
#include "images/eim/Image.h"
#include "mathematics/egp/SpatialGraph.h"

// Chooses among alternatives by what a face looks like: one cascade for faces turned left, another for those turned
// right.
class vcl_Switch : public ebs_Object {
  ebs_ABSTRACT_CLASS(vcl_Switch);

  vcl_Switch() = default;
  vcl_Switch(const vcl_Switch&) = default;

  // How many outcomes there are, from 0 on; -1 when unknown.
  virtual int32 outcomeCount() const { return -1; }
  virtual ebs_String outcomeTag() const { return {}; }
  // The outcome. The first form goes by the landmarks alone, which not every switch can.
  virtual int32 process(const egp_SpatialGraph& graphA) const;
  virtual int32 process(const eim_Image&, const egp_SpatialGraph& graphA) const { return process(graphA); }

 protected:
  bool equals(const ebs_Object& objectA) const override { return objectA.isKindOf(staticClassId()); }
};

// Makes a yes or no, 1 or 0, of another switch or of a classifier.
class vcl_BinSwitch : public vcl_Switch {
  ebs_CLASS(vcl_BinSwitch);

  void fields(ebs_Fields& fieldsA) override;
  int32 outcomeCount() const override { return 2; }
  int32 process(const egp_SpatialGraph& graphA) const override;
  int32 process(const eim_Image& imageA, const egp_SpatialGraph& graphA) const override;

  ebs_ObjectRef processorE;  // a vcl_Switch or, when there is an image, a vcl_BinClassifier
  float decisionE = 0;       // the switch's outcome that means yes, or the classifier's least score
};
