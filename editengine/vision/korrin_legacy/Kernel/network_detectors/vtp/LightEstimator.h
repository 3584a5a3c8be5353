#pragma once

#include "network_detectors/vtp/Mesh.h"
#include "tracking/vde/Estimators.h"
#include "tracking/vde/RefDistance.h"

// The light on a face, by a mesh that is laid on its landmarks: see vtp_Model::light. A face whose size cannot be told
// gives (0, 0, 0, 1).
class vtp_LightEstimator : public vde_LightEstimator {
  ebs_CLASS(vtp_LightEstimator);

  void fields(ebs_Fields& fieldsA) override;
  ets_FloatVec process(const eim_Image& imageA, const egp_SpatialGraph& graphA) const override;

  ebs_RefTo<vtp_Mesh> meshE;
  bool relativeE = false;  // to the face, not to the image
  // What two landmarks are apart in the texture, at least: larger faces are reduced.
  vde_RefDistance refDistanceE;
};
