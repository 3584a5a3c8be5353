#pragma once

#include "foundation/ebs/ObjectCollection.h"
#include "patch_detectors/vlf/local/NodeDetector.h"
#include "patch_detectors/vpf/FeatureRef.h"

// Finds the landmarks of a face near the places where a graph has them, each with a vpf_Feature of its own. The
// confidence is 1 when all were found by features that were, on average, sure of it.
//
// Detectors for some of the landmarks can be made one for all of them: assign a collection, or list them in a text.
//   vpf_LocalDetector 1.03 ebs_ObjectList "./eyes.emd" "./mouth.emd" end_of_list weighted position = ...
class vpf_LocalDetector : public vlf_NodeDetector {
  ebs_CLASS(vpf_LocalDetector);

  vpf_LocalDetector() = default;
  vpf_LocalDetector(const vpf_LocalDetector&) = default;
  vpf_LocalDetector& operator=(const vpf_LocalDetector&) = default;
  explicit vpf_LocalDetector(const ebs_Object& objectA) { *this = objectA; }

  void fields(ebs_Fields& fieldsA) override;

  ets_Float2DVec refPose() const override { return refPoseE.xy(); }

  // Becomes one detector for the landmarks of all; the settings are those of the first. Throws when the detectors do
  // not search in the same way.
  void create(const ebs_ObjectCollection& detectorArrA);
  // Adds the landmarks of another vpf_LocalDetector.
  void merge(const vde_LocalDetector& detectorA);

 protected:
  bool convertFrom(const ebs_Object& objectA) override;
  vlf_PatchSize patchSize() const override { return {patchWidthE, patchHeightE}; }
  void scanNode(Scan& scanA, int32 nodeA) const override;
  float rate(Scan& scanA) const override;
  ets_Float3DVec pose() const override { return refPoseE; }

 private:
  void ownFields(ebs_Fields& fieldsA);
  void readPcaMap(ebs_Fields& fieldsA);
  void check(ebs_Fields& fieldsA) const;
  void dropNodes();
  void compactFeatures();

  int32 patchWidthE = 0;
  int32 patchHeightE = 0;
  vpf_FeatureRef featuresE;  // one for each scan node
  // Names of the scan nodes. One with the tag "-" is left out.
  ebs_StringList tagsE;
  ebs_StringList secondNamesE;
  ebs_StringList thirdNamesE;
  bool weightedPositionE = false;  // a landmark is the mean of all windows that show it, in place of the best one
  bool compactFeaturesE = false;
  float minContrastE = 0;  // the standard deviation, in grey levels, of a window to look at
  ets_Float3DVec refPoseE;
};
