#pragma once

#include <map>
#include <vector>

#include "foundation/ebs/IntAssoc.h"
#include "foundation/ebs/ObjectSets.h"
#include "foundation/ert/Scratch.h"
#include "network_detectors/vtp/TopologyFit.h"
#include "patch_detectors/vlf/Feature.h"
#include "tracking/vde/LocalDetector.h"

struct vtp_Moments;

// One step of the detector below: it looks for landmarks with cascades, each near the place where the graph has it, and
// then fits the shape of a face to everything that was observed.
class vlf_LocalTopologyLayer : public ebs_Object {
  ebs_CLASS(vlf_LocalTopologyLayer);

  void fields(ebs_Fields& fieldsA) override;

  // To be called before the first process; reading and assignment undo it. With mirrorPanA, features for faces that
  // look to one side also serve, mirrored, for the partner landmark of faces that look to the other. The names tell
  // which that is. Throws when the fields do not suit each other.
  void initFeatures(bool mirrorPanA, const ebs_IntAssoc& idAssocA) const;
  bool isInitialised() const { return !featuresE->empty(); }

  // Adds observations to the detection and replaces the graph by the fitted one, or keeps it when there is no fit.
  // Returns the weight of all observations.
  float process(const eim_ByteImage& imageA, const vtp_Topology& topologyA, egp_SpatialGraph& graphA,
                vtp_Detection& detectionA) const;

 protected:
  bool equals(const ebs_Object& objectA) const override { return objectA.isKindOf(staticClassId()); }

 private:
  using Features = std::vector<ert_TmplPtr<vlf_Feature>>;
  struct Scan;

  void checkIntegrity() const;
  void addFeature(int32 idA, const ert_TmplPtr<vlf_Feature>& featureA) const;
  void cut(const eim_ByteImage& imageA, const egp_SpatialGraph& graphA, Scan& scanA) const;
  float scanNode(const Scan& scanA, int32 indexA, vtp_Detection& detectionA) const;
  void look(const Scan& scanA, const vlf_Feature& featureA, const ets_Float2DVec& placeA, vtp_Moments& momentsA) const;

  ebs_RefTo<vtp_TopologyFit> topologyFitE;
  vde_RefDistance refDistanceE;  // in the picture on which the features look
  // Of the region in which a landmark is searched, in pixels of that picture.
  int32 scanWidthE = 12;
  int32 scanHeightE = 12;
  ebs_ObjectISet featureSetE;  // under the id of a landmark its vlf_Feature, or a collection of them
  float stageBaseE = 0.3f;     // weakens a window for each stage that it missed
  // Features for other poses are left out.
  float maxPanDevE = 360;
  float maxTiltDevE = 360;
  // The prior at the expected position: its deviation in pixels, and its weight.
  float inputStdDevE = 100;
  float inputActivityE = 1;
  float precisionE = 200;  // divides the covariances
  // Forget what earlier layers have observed, of all landmarks or of those that are searched.
  bool resetDetectionE = false;
  bool replaceDetectionsE = false;

  mutable ert_Scratch<std::map<int32, Features>> featuresE;  // by the ids of their landmarks
};

// Finds the landmarks of a face in several layers, each of which refines what those before it have found. Landmarks
// without features follow the others as the shape of a face wants it.
class vlf_LocalTopologyLayerDetector : public vde_LocalDetector {
  ebs_CLASS(vlf_LocalTopologyLayerDetector);

  void fields(ebs_Fields& fieldsA) override;
  // Prepares the layers. Throws when the names of the landmarks are missing.
  void initFeatures() const;

  // Returns the sum of what the layers return, which has no limit.
  float process(const eim_Image& imageA, const egp_SpatialGraph& inGraphA, egp_SpatialGraph& outGraphA) const override;

 private:
  ebs_RefTo<vtp_Topology> topologyE;
  ebs_RefTo<ebs_IntAssoc> idAssocE;  // the names of the landmarks
  bool mirrorPanE = true;
  ebs_ObjectArrOf<vlf_LocalTopologyLayer> layerArrE;
};
