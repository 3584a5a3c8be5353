#pragma once

#include <vector>

#include "foundation/ebs/ObjectSets.h"
#include "foundation/ert/Scratch.h"
#include "network_detectors/vbf/Feature.h"
#include "network_detectors/vbf/LocalDetector.h"
#include "network_detectors/vbf/LocalScanner.h"

class vde_LandmarkSearch;

// What the two detectors below have in common. Each scan node, a landmark with a place in the reference graph's frame,
// has a feature that looks around its predicted place in a copy of the face that has the size and roll of the reference
// graph. That is then warped onto what was found: see vde_LandmarkSearch.
class vbf_NodeDetector : public vbf_LocalDetector {
 public:
  // Returns (m - 1 + a) / n when m of n landmarks were found, with the mean activity a; 0 when none was.
  float process(const eim_ByteImage& imageA, const egp_SpatialGraph& inGraphA,
                egp_SpatialGraph& outGraphA) const override;
  ebs_FloatArr actArr() const override { return *activitiesE; }

 protected:
  // Searches have one level or several, each with a feature for every node.
  struct Level {
    const vbf_BitParam* bitParamE;
    std::vector<const vbf_Feature*> featuresE;
  };

  // Finds the nodes in the picture. Those that it leaves alone have the activity -1 and their predicted places.
  virtual void search(const eim_ByteImage& pictureA, const std::vector<Level>& levelsA, vde_LandmarkSearch& searchA,
                      ebs_FloatArr& activitiesA) const = 0;

  // The objects of the model. Throws when one is missing, of another class, or does not fit the patch.
  std::vector<Level> levels() const;
  // Refuses what was read when the search could not use it.
  void checkIntegrity() const;
  // In texts a line for each node; in binary streams their strings, as their places stand before.
  void nodeFields(ebs_Fields& fieldsA);

  // The part of the picture in which patches around a place lie.
  ets_IntRect region(const ets_Float2DVec& placeA) const;

  int32 patchWidthE = 0;
  int32 patchHeightE = 0;
  int32 scanWidthE = 0;  // how far the search goes
  int32 scanHeightE = 0;
  int32 scaleExpE = 0;  // see vbf_LocalScanner
  bool interpolatedWarpingE = true;
  float warpScaleThrE = 2;
  ebs_RefTo<egp_SpatialGraph> refGraphE;
  ebs_RefTo<ebs_ObjectCollection> featureArrE;  // the features of the nodes, or a collection of them for each level
  ebs_ObjectRef bitParamE;                      // a vbf_BitParam, or a collection of one for each level
  float outlierDistanceE = -1;                  // from where the others put a node; none up to 0
  ebs_RefTo<ebs_ObjectSet> pcaMapE;             // a model of shapes to which the result is restricted, or none
  int32 dimPcaSubSpaceE = 0;                    // how many of its components count
  bool resetUndetectedPositionsE = false;
  bool keepInputNodesE = false;

  ege_Cluster2D nodesE;
  ebs_StringList tagsE;
  ebs_StringList infosE;

 private:
  egp_SpatialGraph restricted(const egp_SpatialGraph& graphA) const;

  mutable ert_Scratch<ebs_FloatArr> activitiesE;
};

// Searches with one level.
class vbf_LocalScanDetector : public vbf_NodeDetector {
  ebs_CLASS(vbf_LocalScanDetector);

  void fields(ebs_Fields& fieldsA) override;

 protected:
  void search(const eim_ByteImage& pictureA, const std::vector<Level>& levelsA, vde_LandmarkSearch& searchA,
              ebs_FloatArr& activitiesA) const override;
};

// Searches with several levels, each of which looks everywhere or only at what those before accepted, and also in a
// reduced picture. Nodes with the tag "-" are dropped when they are read.
class vbf_AdvancedLocalScanDetector : public vbf_NodeDetector {
  ebs_CLASS(vbf_AdvancedLocalScanDetector);

  void fields(ebs_Fields& fieldsA) override;

 protected:
  void search(const eim_ByteImage& pictureA, const std::vector<Level>& levelsA, vde_LandmarkSearch& searchA,
              ebs_FloatArr& activitiesA) const override;

 private:
  void parallelScan(vbf_LocalScanner& scannerA, const std::vector<Level>& levelsA, vde_LandmarkSearch& searchA,
                    ebs_FloatArr& activitiesA) const;
  void sequentialScan(vbf_LocalScanner& scannerA, const std::vector<Level>& levelsA, vde_LandmarkSearch& searchA,
                      ebs_FloatArr& activitiesA) const;
  void dropDisabledNodes();

  bool isSequentialE = false;
  bool weightedPositionE = false;  // see vbf_LocalScanInfo; for sequential searches
};
