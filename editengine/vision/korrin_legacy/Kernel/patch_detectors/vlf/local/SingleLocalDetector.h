#pragma once

#include "patch_detectors/vlf/Feature.h"
#include "patch_detectors/vlf/Picture.h"
#include "tracking/vde/LocalDetector.h"

class egp_GraphMerger;
class ets_ScalarOperator;
class vde_ImageTrafo;

// Places the landmarks of a whole object, such as an eye, with one cascade: a normalised image of the object's
// surroundings is searched at several scales, and the mean of all windows, weighted by the cascade's confidence, tells
// where the reference graph lies and how large it is.
class vlf_SingleLocalDetector : public vde_LocalDetector {
  ebs_CLASS(vlf_SingleLocalDetector);

  void fields(ebs_Fields& fieldsA) override;

  float process(const eim_Image& imageA, const egp_SpatialGraph& inGraphA, egp_SpatialGraph& outGraphA) const override;

 private:
  struct Sums;
  void scan(vlf_Picture& pictureA, float scaleA, Sums& sumsA) const;

  ebs_RefTo<vde_ImageTrafo> imageTrafoE;
  ebs_RefTo<vlf_Feature> featureE;
  float stageBaseE = 0;  // weakens a window for each stage that it missed
  // How much the normalised image is reduced.
  float minScaleE = 0;
  float maxScaleE = 0;
  float scaleStepE = 0;
  int32 strideE = 0;
  int32 denseStageDropE = -1;             // windows that missed no more stages also ask for their neighbours
  ebs_RefTo<egp_SpatialGraph> refGraphE;  // in the cascade's window
  ebs_RefTo<egp_GraphMerger> graphMergerE;
  ebs_RefTo<ets_ScalarOperator> confMapE;
};
