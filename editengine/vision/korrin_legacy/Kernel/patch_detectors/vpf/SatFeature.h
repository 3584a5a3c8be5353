#pragma once

#include "foundation/ert/Scratch.h"
#include "mathematics/egp/SpatialGraph.h"
#include "patch_detectors/vpf/RollEstimator.h"
#include "patch_detectors/vpf/SearchFeature.h"

// Finds objects of one kind. With a collection of main features, which are variants for rolls (see vpf_RollStep), it
// finds them however they are turned; it then needs as many pre features, if any.
class vpf_SatFeature : public vpf_GridFeature {
  ebs_CLASS(vpf_SatFeature);

  void fields(ebs_Fields& fieldsA) override;

  bool hasGraph() const override { return bool(graphE); }
  const egp_SpatialGraph& graph() const override;
  bool handlesRoll() const override { return mainFeatureE.isCollection(); }
  // The number of variants; 0 when the feature does not handle rolls.
  int32 rollFeatures() const;

  // Throws when other rolls than 0 are asked for but not handled.
  void scan(vpf_SatScanner& scannerA, const vpf_Search& searchA, vpf_Hits& hitsA) const override;
  void compactFeatures() override;
  void mirrorX() override;

 private:
  struct Roll {
    ebs_RefTo<vpf_Feature> pre;  // or none
    ebs_RefTo<vpf_Feature> main;
    float roll = 0;
  };

  const std::vector<Roll>& rolls(const vpf_Search& searchA) const;

  ebs_RefTo<egp_SpatialGraph> graphE;
  ebs_RefTo<vpf_RollEstimator> rollEstimatorE;
  mutable ert_Scratch<vpf_RollTable<Roll>> rollTableE;
};

// Finds heads in several poses at one roll. vpf_PoseFeature holds them for all rolls.
class vpf_PyramidSatFeature : public vpf_GridFeature {
  ebs_CLASS(vpf_PyramidSatFeature);

  void fields(ebs_Fields& fieldsA) override;

  void scan(vpf_SatScanner& scannerA, const vpf_Search& searchA, vpf_Hits& hitsA) const override;
  void compactFeatures() override;
  void rotateRight90() override { change(&vpf_Feature::rotateRight90, 90); }
  void rotateLeft90() override { change(&vpf_Feature::rotateLeft90, -90); }
  void mirrorX() override;

  // Appends the landmarks of each pose to the list. From now on a detection's gdx is their place there; before, it
  // counts the poses.
  void setGraphId(ebs_ObjectList& graphListA);

  float rollE = 0;  // of the detections, in degrees; not streamed

 private:
  void check();
  // Has all features change, and turns the poses by an angle.
  void change(void (vpf_Feature::*changeA)(), float angleA);

  // For each main feature:
  ets_Float3DVecArr mainPosesE;  // tilt, pan and roll in degrees
  ebs_ObjectList mainGraphsE;    // egp_SpatialGraphs
  ebs_FloatArr mainWeightsE;     // factors on the activity
  ebs_IntArr graphIdsE;          // none before setGraphId
};
