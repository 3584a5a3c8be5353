#pragma once

#include "foundation/ebs/ObjectCollection.h"
#include "foundation/ert/Scratch.h"
#include "patch_detectors/vlf/Feature.h"
#include "tracking/vde/LocalDetector.h"

class vde_LandmarkSearch;
class vlf_Picture;

// Finds the landmarks of a face near the places where a graph has them. Each scan node has a cascade, which looks
// around the node's predicted place in a copy of the face that has the size and roll of the reference graph. Where it
// answers most strongly, the landmark lies; the reference graph is then warped onto all that were found.
//
// In texts the scan nodes are lines of a tag and a position. They may bring their cascades with them; a local detector
// in the place of one lends its cascade of the same tag:
//   scan data: "left eye" ( 20, 30 ) feature = "./eye.emd" ... end_of_data
class vlf_LocalDetector : public vde_LocalDetector {
  ebs_CLASS(vlf_LocalDetector);

  void fields(ebs_Fields& fieldsA) override;

  ets_Float2DVec refPose() const override { return {specs().tiltE, specs().panE}; }
  // Returns the confidence, from 0 to 1. inGraphA and outGraphA may be the same.
  float process(const eim_Image& imageA, const egp_SpatialGraph& inGraphA, egp_SpatialGraph& outGraphA) const override;

  // The cascade of the scan node with this tag; throws when there is none.
  const vlf_Feature& feature(const ebs_String& tagA) const;
  // Its own, or those of the first cascade.
  const vlf_Specs& specs() const;
  // How strongly each scan node was found in the last call.
  ebs_FloatArr confidenceArr() const { return *confidencesE; }

 private:
  void nodeFields(ebs_Fields& fieldsA);
  void readScanData(esm_InStream& inA);
  const ebs_ObjectCollection* features() const;
  const vlf_Feature& nodeFeature(int32 nodeA, const char* signatureA) const;
  // Looks for a landmark and returns how strongly it was found.
  float scanNode(vlf_Picture& pictureA, vde_LandmarkSearch& searchA, int32 nodeA) const;

  vlf_PatchSize patchSizeE;
  int32 scanWidthE = 0;
  int32 scanHeightE = 0;
  int32 strideE = 1;
  float denseConfThrE = 0;  // opinions above this score also ask for the windows between the strides
  bool interpolatedWarpingE = true;
  float warpScaleThrE = 2;
  ebs_ObjectRef refGraphE;
  ege_Cluster2D scanNodesE;  // in the frame of the reference graph
  ebs_StringList tagsE;
  ebs_ObjectRef featureArrE;  // an ebs_ObjectCollection: a vlf_Feature for each scan node
  float stageBaseE = 0.5f;    // weakens the answer of a rejected window for each stage that it missed
  float outlierDistanceE = -1;
  bool resetUndetectedPositionsE = false;
  bool keepInputNodesE = false;
  ebs_ObjectRef specsE;     // a vlf_Specs or none
  ebs_ObjectRef shapeMapE;  // an egp_SpatialMap or none

  mutable ert_Scratch<ebs_FloatArr> confidencesE;
};
