#pragma once

#include "foundation/ebs/ObjectRef.h"
#include "foundation/ert/Scratch.h"
#include "patch_detectors/vlf/Picture.h"
#include "tracking/vde/LandmarkSearch.h"
#include "tracking/vde/LocalDetector.h"

// What the detectors share that look for each landmark by itself. Around the places where a graph has the scan nodes,
// each is searched in a copy of the face that has the size and roll of the reference graph; then the reference graph is
// warped onto all that were found. A derived class tells how a node is searched, and what the answers are worth.
class vlf_NodeDetector : public vde_LocalDetector {
 public:
  // Returns the confidence. inGraphA and outGraphA may be the same.
  float process(const eim_Image& imageA, const egp_SpatialGraph& inGraphA, egp_SpatialGraph& outGraphA) const override;

  // How strongly each scan node was found in the last call.
  ebs_FloatArr confidenceArr() const { return *confidencesE; }

 protected:
  // The face as the nodes are searched in it, and what was found.
  struct Scan {
    vde_LandmarkSearch search;
    vlf_Picture picture;
    ebs_FloatArr confidences;
  };

  virtual vlf_PatchSize patchSize() const = 0;
  // Tells where the node is, how sure that is, and whether it was found at all.
  virtual void scanNode(Scan& scanA, int32 nodeA) const = 0;
  // The confidence in all nodes together, once outliers no longer count as found.
  virtual float rate(Scan& scanA) const = 0;
  // The tilt, pan and roll of the heads that the detector is made for, as the reference graph shows them.
  virtual ets_Float3DVec pose() const = 0;

  // The places where a window can stand whose centre is near the node's predicted one. vecMax is the last of them.
  ets_IntRect searchRegion(const Scan& scanA, int32 nodeA) const;

  int32 scanWidthE = 0;
  int32 scanHeightE = 0;
  bool interpolatedWarpingE = true;
  float warpScaleThrE = 2;
  ebs_ObjectRef refGraphE;
  ege_Cluster2D scanNodesE;  // in the frame of the reference graph
  float outlierDistanceE = -1;
  bool resetUndetectedPositionsE = false;
  bool keepInputNodesE = false;
  ebs_ObjectRef shapeMapE;  // an egp_SpatialMap or none

 private:
  // The picture in which the search will look.
  Scan predict(const eim_ByteImage& imageA, const egp_SpatialGraph& inGraphA, const char* signatureA) const;

  mutable ert_Scratch<ebs_FloatArr> confidencesE;
};
