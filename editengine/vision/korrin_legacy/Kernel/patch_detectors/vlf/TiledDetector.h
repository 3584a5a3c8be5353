#pragma once

#include <vector>

#include "foundation/ebs/Arrays.h"
#include "mathematics/ets/Maps.h"
#include "patch_detectors/vlf/HitLogger.h"
#include "patch_detectors/vlf/Tracer.h"
#include "tracking/vde/Detector.h"

// Finds faces with tracers. The image is reduced step by step and turned by quarters. On each picture that comes of
// this, the scan tracer looks at the points of a grid; around those where it accepts, the local tracer tells position,
// size and pose. What it finds near the same place in several pictures becomes one detection.
//
// The activity is from 0 to 1; one of -1 tells the best place when there is none.
class vlf_TiledDetector : public vde_Detector {
  ebs_CLASS(vlf_TiledDetector);

  void fields(ebs_Fields& fieldsA) override;
  void free() override;

  int32 width() const override { return patchWidthE; }
  int32 height() const override { return patchHeightE; }
  int32 process(const eim_Image& imageA, const ets_IntRect& regionA, vde_DetInfoArr& infoArrA) const override;

  bool changeRange(float minDistA, float maxDistA) override;
  bool changeRollRange(float startA, float extentA) override;
  bool changeSensitivity(float sensitivityA) override;
  bool addExclusion(const ets_IntRect& rectA) override;
  bool clearExclusions() override;
  void setSharedData(ebs_Object& sharedDataA) override;
  void detachSharedData(ebs_Object& sharedDataA) override;

  // The global logger's measure: the distance in pixels of a face of scale 1, and that of the sizes. Throws for hits
  // that are none of this detector.
  static float globalDev(const vlf_Hit& hit1A, const vlf_Hit& hit2A);

  // The distances of the scan tracer's reference nodes to look for, in pixels.
  float minDistanceE = 10;
  float maxDistanceE = -1;              // below 0: as far as the image allows
  ebs_BoolArr quadrantsE;               // whether to look for faces upright and rolled by -90, 180 and 90 degrees
  int32 scalesPerOctaveE = 2;           // from one scale to its double
  vlf_PatchSize tileSizeE;              // the steps of the grid
  vlf_PatchSize minImageSizeE{-1, -1};  // the smallest picture; below 0 for 0.7 tiles
  // Mutable, as initTiling prepares them for each picture.
  mutable ebs_RefTo<vlf_Tracer> scanTracerE;
  mutable ebs_RefTo<vlf_Tracer> localTracerE;
  float sensitivityE = 0;
  vlf_HitLogger localLoggerE;
  vlf_HitLogger globalLoggerE;
  float log2ScaleToDistanceE = 10;           // how many pixels a doubled size counts as
  float stageBaseE = 2;                      // by how much a hit that passed one stage more outweighs another
  int32 minStageE = -1;                      // from so many stages on rejected points still count; -1 for never
  ebs_RefTo<ets_ScalarOperator> sensSclOpE;  // makes the least strength of a detection out of the sensitivity
  int32 patchWidthE = 28;
  int32 patchHeightE = 28;
  ebs_ObjectRef sharedDataE;  // for the tracers

 protected:
  bool landmarks(const vde_DetInfo& infoA, const eim_Image* imageA, egp_SpatialGraph& graphA,
                 float& confA) const override;

 private:
  class Picture;
  struct Search;

  // Throws for settings with which a search would not end.
  void checkSettings(float refDistanceA) const;
  void attachOwnData() const;
  // The first and the last scale, as powers of 2 ^ ( 1 / scales per octave ).
  std::pair<int32, int32> scaleSteps(const ets_IntRect& regionA, float refDistanceA) const;
  bool isExcluded(const ets_Float2DVec& pointA) const;
  void scan(const Picture& pictureA, Search& searchA) const;
  void refine(const Picture& pictureA, Search& searchA) const;
  vde_DetInfoArr detections(Search& searchA) const;
  vde_DetInfo detection(const ets_Float2DVec& centerA, float scaleA, float actA, const ets_Float3DVec& poseA) const;

  ert_Scratch<std::vector<ets_IntRect>> exclusionsE;
  mutable ert_Scratch<bool> sharesOwnDataE;
};
