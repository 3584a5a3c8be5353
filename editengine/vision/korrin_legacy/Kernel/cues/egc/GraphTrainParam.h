#pragma once

#include "cues/egc/GaborParam.h"
#include "cues/enn/MlpNet.h"
#include "cues/evc/CueGraph.h"
#include "mathematics/ege/RBFMap.h"
#include "mathematics/ets/Alt.h"

// With what an egc_AbsNetGraph was trained. The kernel keeps these parameters; it does not train graphs itself.

// How the photographs of the training were brought to one form, and which jets were taken from them.
class egc_TrainDataParam : public ebs_Object {
  ebs_CLASS(egc_TrainDataParam);

  void fields(ebs_Fields& fieldsA) override;

  int32 imageWidthE = 128;
  int32 imageHeightE = 128;
  ets_AltType gtAltTypeE = ets_RIGID_MIRROR;
  ets_AltType pgAltTypeE = ets_RIGID_MIRROR;
  ege_RBFType pgRbfTypeE = ege_RBF_LINEAR;
  float scaleFactorE = 1;
  egc_GaborParam gaborParamE;

 protected:
  bool equals(const ebs_Object& objectA) const override { return hasSameFields(objectA); }
};

class egc_NetGraphTrainParam : public evc_GraphTrainParam {
  ebs_CLASS(egc_NetGraphTrainParam);

  void fields(ebs_Fields& fieldsA) override;

  egc_TrainDataParam trainDataParamE;
  enn_ActivityScheme activitySchemeE;
  enn_TrainParam trainParamE;
  enn_MlpLearnParam learnParamE;
  enn_MlpNet rawNodeNetE;  // what the network of each node starts from

 protected:
  bool equals(const ebs_Object& objectA) const override { return hasSameFields(objectA); }
};
