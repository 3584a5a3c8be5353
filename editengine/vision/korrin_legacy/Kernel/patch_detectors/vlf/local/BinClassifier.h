#pragma once

#include "patch_detectors/vcl/BinClassifier.h"
#include "patch_detectors/vlf/local/PatchVoting.h"

// Classifiers whose score is what cascades say about the normalised face.

// One cascade, or the one that a switch selects for this face.
class vlf_BinClassifier : public vcl_BinClassifier {
  ebs_CLASS(vlf_BinClassifier);

  void fields(ebs_Fields& fieldsA) override;
  const char* tag() const override { return tagE.c_str(); }
  float process(const eim_Image& imageA, const egp_SpatialGraph& graphA) const override;

  ebs_String tagE;
  vlf_PatchVoting votingE;
  ebs_ObjectRef switchE;        // a vcl_Switch or none
  ebs_ObjectRef featureE;       // a vlf_Feature; with a switch an ebs_ObjectCollection of them
  ebs_ObjectRef confOperatorE;  // an ets_ScalarOperator for the score, or none

 private:
  const vlf_Feature& feature(const eim_Image& imageA, const egp_SpatialGraph& graphA) const;
};

// A cascade for the trait and one for its opposite.
class vlf_BinSymClassifier : public vcl_BinClassifier {
  ebs_CLASS(vlf_BinSymClassifier);

  void fields(ebs_Fields& fieldsA) override;
  const char* tag() const override { return tagE.c_str(); }
  float process(const eim_Image& imageA, const egp_SpatialGraph& graphA) const override;

  ebs_String tagE;
  vlf_PatchVoting votingE;
  ebs_ObjectRef posFeatureE;  // vlf_Features with equally many active stages
  ebs_ObjectRef negFeatureE;
  ebs_ObjectRef confOperatorE;
};
