#pragma once

#include <vector>

#include "foundation/ebs/ObjectRef.h"
#include "mathematics/egp/SpatialGraph.h"
#include "network_detectors/vbf/LocalDetector.h"
#include "tracking/epi/Module.h"

// Refines the landmarks that a face finder left in the carrier (epi_MAIN_SPATIAL_GRAPH), with a vbf_LocalDetector or
// with several, one after the other, whose mean confidence counts. The carrier is approved then.
class vfr_VbfLandmarker : public epi_Module {
  ebs_CLASS(vfr_VbfLandmarker);

  void fields(ebs_Fields& fieldsA) override;

 protected:
  void inProcess() const override;

 private:
  std::vector<const vbf_LocalDetector*> detectors() const;

  ebs_ObjectRef detectorE;                // a vbf_LocalDetector, or a collection of them
  ebs_RefTo<egp_SpatialGraph> sdkGraphE;  // the landmarks that callers get, warped onto those found; or none
};
