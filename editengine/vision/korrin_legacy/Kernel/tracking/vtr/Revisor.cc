#include "tracking/vtr/Revisor.h"

#include "tracking/vde/Pose.h"

void vtr_ScanRevisor::fields(ebs_Fields& fieldsA) {
  ebs_Object::fields(fieldsA);
  fieldsA.version(101, staticClassId());
  fieldsA("region =       ", regionE);
  fieldsA("ref distance = ", refDistanceE, 101);
  fieldsA("size ratio =   ", sizeRatioE);
  fieldsA("roll range =   ", rollRangeE);
  fieldsA("pan range =    ", panRangeE);
  fieldsA("sensitivity =  ", sensitivityE);
}

bool vtr_ScanRevisor::setSensitivity(float sensitivityA) {
  sensitivityE = sensitivityA;
  return true;
}

float vtr_ScanRevisor::process(const eim_Image& imageA, const egp_SpatialGraph& inGraphA,
                               egp_SpatialGraph& outGraphA) const {
  vde_Detector* const detector = this->detector();
  if (!detector) {
    throw ert_Error(
        "%s:\nno detector specified",
        "float vtr_ScanRevisor::process( const eim_Image& imageA, const egp_SpatialGraph& inGraphA, egp_SpatialGraph& "
        "outGraphA ) const");
  }
  const ets_IntRect window = ets_IntRect(regionE.box(inGraphA)) & imageA.rect();
  const float distance = refDistanceE.distance(inGraphA);
  if (window.isEmpty() || !(distance > 0) || !(sizeRatioE > 0)) return -1;

  const float factor = std::sqrt(sizeRatioE);
  detector->setRange(distance / factor, distance * factor);
  const ets_Float3DVec pose = vde_poseVec(inGraphA.principalMatE, vde_ROLL_TILT_PAN);
  detector->changeRollRange(pose.z - rollRangeE / 2, rollRangeE);
  detector->changePanRange(pose.y - panRangeE / 2, panRangeE);

  vde_DetInfoArr infos;
  detector->process(imageA, window, infos);
  if (infos.size() == 0) return 0;
  float confidence = -1;
  if (const vde_DetInfo* const best = infos.best()) detector->graph(*best, imageA, outGraphA, &confidence);
  return confidence;
}
