#pragma once

#include "patch_detectors/vpf/SatFeature.h"

// Finds heads in several poses however they are turned: a channel of the vpf_PyramidSatDetector. Its features are
// variants for rolls (see vpf_RollStep).
class vpf_PoseFeature : public vpf_SearchFeature {
  ebs_CLASS(vpf_PoseFeature);

  void fields(ebs_Fields& fieldsA) override;

  int32 patchWidth() const override { return first("int32 vpf_PoseFeature::patchWidth() const").patchWidth(); }
  int32 patchHeight() const override { return first("int32 vpf_PoseFeature::patchHeight() const").patchHeight(); }
  bool handlesRoll() const override { return !featuresE.empty(); }

  void scan(vpf_SatScanner& scannerA, const vpf_Search& searchA, vpf_Hits& hitsA) const override;
  void compactFeatures() override;
  void mirrorX() override;
  // Appends the landmarks of all poses to the list; a detection's gdx is then their place there.
  void setGraphId(ebs_ObjectList& graphListA);

  // For the detector: how it searches with this channel.
  int32 refId1E = 0;
  int32 refId2E = 1;
  egp_SpatialGraph refGraphE;
  int32 hitLimitE = 3;                // detections need as many hits
  bool mirrorXFlagE = false;          // whether to search with a mirrored copy too
  float refDistanceScaleFactorE = 1;  // on the smallest distance to look for

 private:
  // Throws when there is none.
  const vpf_PyramidSatFeature& first(const char* signatureA) const;
  void featureList(ebs_Fields& fieldsA);
  void check(ebs_Fields& fieldsA) const;

  std::vector<ebs_RefTo<vpf_PyramidSatFeature>> featuresE;
  ebs_RefTo<vpf_RollEstimator> rollEstimatorE;
  mutable ert_Scratch<vpf_RollTable<ebs_RefTo<vpf_PyramidSatFeature>>> rollTableE;
};
