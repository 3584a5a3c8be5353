#pragma once

#include "patch_detectors/vcl/MultiClassifier.h"
#include "patch_detectors/vlf/local/PatchVoting.h"

// A cascade for each class, whose answers about the normalised face become scores between -1 and 1. Maps can turn the
// answers into those of other classes and the scores into a value, such as the age, and a confidence.
class vlf_MultiClassifier : public vcl_MultiClassifier {
  ebs_CLASS(vlf_MultiClassifier);

  void fields(ebs_Fields& fieldsA) override;
  int32 numberOfClasses() const override { return tagListE.size(); }
  const char* classTag(int32 classIdxA) const override { return tagListE[classIdxA].c_str(); }
  float process(const eim_Image& imageA, const egp_SpatialGraph& graphA, ebs_FloatArr& scoresA, int32* classIdxPtrA,
                float* classValPtrA) const override;

  vlf_PatchVoting votingE;
  ebs_ObjectRef featureArrE;  // an ebs_ObjectCollection of vlf_Features
  ebs_ObjectRef vectorMapE;   // an ets_VectorMap or none
  float confFactorE = 0;
  float confOffsetE = 0;
  ebs_StringList tagListE;     // a name for each class
  ebs_ObjectRef classValMapE;  // ets_ScalarMaps of the scores, or none
  ebs_ObjectRef confMapE;

 private:
  ets_FloatVec votes(const eim_Image& imageA, const egp_SpatialGraph& graphA) const;
};
