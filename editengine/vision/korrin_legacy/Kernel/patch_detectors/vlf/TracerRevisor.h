#pragma once

#include "patch_detectors/vlf/Tracer.h"
#include "tracking/vtr/Revisor.h"

// Finds a tracked face again with tracers. The face is cut out upright where it was last, in the size that the main
// tracer was trained for; the main tracer decides whether it is still there, the other one may place it better.
class vlf_TracerRevisor : public vtr_Revisor {
  ebs_CLASS(vlf_TracerRevisor);

  void fields(ebs_Fields& fieldsA) override;

  // Works on byte images. The confidence is below 1; it is -1 for a lost face, and outGraphA then stays as it was.
  float process(const eim_Image& imageA, const egp_SpatialGraph& inGraphA, egp_SpatialGraph& outGraphA) const override;
  void attachSharedData(ebs_Object& sharedDataA) override;
  void detachSharedData(ebs_Object& sharedDataA) override;

  ebs_RefTo<vlf_Tracer> mainTracerRefE;
  ebs_RefTo<vlf_Tracer> postTracerRefE;  // may be empty
  int32 minStageE = -1;                  // from so many stages on a rejected face still counts; -1 for never
};
