#include "patch_detectors/vlf/Tracer.h"

namespace {

[[noreturn]] void notAvailable(const vlf_Tracer& tracerA, const char* signatureA) {
  throw ert_Error("%s:\nFunction is not available in %s\n", signatureA, tracerA.classId().name());
}

}  // namespace

vlf_WayPoint& vlf_WayPoint::operator=(const vlf_WayPoint& wayPointA) {
  posE = wayPointA.posE;
  activityE = wayPointA.activityE;
  stageE = wayPointA.stageE;
  statusE = wayPointA.statusE;
  confidenceE = wayPointA.confidenceE;
  lScaleE = wayPointA.lScaleE;
  rollE = wayPointA.rollE;
  tiltE = wayPointA.tiltE;
  panE = wayPointA.panE;
  return *this;
}

void vlf_WayPoint::fields(ebs_Fields& fieldsA) {
  ebs_Object::fields(fieldsA);
  fieldsA.version(100, staticClassId());
  fieldsA.block([&] {
    fieldsA("pos =        ", posE);
    fieldsA("activity =   ", activityE);
    fieldsA("stage =      ", stageE);
    fieldsA("status =     ", statusE);
    fieldsA("confidence = ", confidenceE);
    fieldsA("l scale =    ", lScaleE);
    fieldsA("roll =       ", rollE);
    fieldsA("tilt =       ", tiltE);
    fieldsA("pan =        ", panE);
  });
}

void vlf_WayPoint::reset(const ets_Float2DVec& posA) {
  if (workingStackE.size() > 0) {
    throw ert_Error("%s:\nattempting to reset while objects are on stack",
                    "void vlf_WayPoint::reset( const ets_Float2DVec& posA )");
  }
  posE = posA;
  activityE = confidenceE = 0;
  stageE = statusE = 0;
}

void vlf_Tracer::getRefGraph(egp_SpatialGraph&) const {
  notAvailable(*this, "void vlf_Tracer::getRefGraph( egp_SpatialGraph& graphA ) const");
}

void vlf_Tracer::getSpecs(vlf_Specs&) const {
  notAvailable(*this, "void vlf_Tracer::getSpecs( vlf_Specs& specsA ) const");
}

vlf_PatchSize vlf_Tracer::sampleSize() const { notAvailable(*this, "vlf_PatchSize vlf_Tracer::sampleSize() const"); }

void vlf_Tracer::specs(const vlf_Specs&) { notAvailable(*this, "void vlf_Tracer::specs( const vlf_Specs& specsA )"); }

void vlf_Tracer::refGraph(const egp_SpatialGraph&) {
  notAvailable(*this, "void vlf_Tracer::refGraph( const egp_SpatialGraph& graphA )");
}
