#pragma once

#include "tracking/vde/Detector.h"

// A detector that works with bit features, which only find upright objects. Its reference graph is the same for all.
class vbf_Detector : public vde_Detector {
  ebs_ABSTRACT_CLASS(vbf_Detector);

  vbf_Detector() = default;
  vbf_Detector(const vbf_Detector&) = default;

  // Looks at given places only, which must be in ascending order of their scales. Without any there are no detections.
  virtual int32 verify(const eim_ByteImage& imageA, const vde_DetInfoArr& candidatesA,
                       vde_DetInfoArr& infoArrA) const = 0;

 protected:
  bool landmarks(const vde_DetInfo& infoA, const eim_Image*, egp_SpatialGraph& graphA, float&) const override {
    placeRefGraph(infoA, graphA);
    return true;
  }
};
