#include "patch_detectors/vlf/Specs.h"

#include <algorithm>
#include <cmath>

float vlf_wrapAngle(float angleA) {
  const float angle = std::fmod(angleA, 360.0f);
  return angle > 180 ? angle - 360 : angle < -180 ? angle + 360 : angle;
}

void vlf_Specs::fields(ebs_Fields& fieldsA) {
  ebs_Object::fields(fieldsA);
  fieldsA.version(101, staticClassId());
  poseFields(fieldsA);
  fieldsA("ref distance = ", refDistanceE, 101);
}

void vlf_Specs::poseFields(ebs_Fields& fieldsA) {
  fieldsA("tilt =      ", tiltE);
  fieldsA("pan =       ", panE);
  fieldsA("roll =      ", rollE);
  fieldsA("tilt dev =  ", tiltDevE);
  fieldsA("pan dev =   ", panDevE);
  fieldsA("roll dev =  ", rollDevE);
  fieldsA("trans dev = ", transDevE);
  fieldsA("scale dev = ", scaleDevE);
}

void vlf_Specs::roll(float angleA) { rollE = vlf_wrapAngle(rollE + angleA); }

void vlf_Specs::mirror(float angleA) {
  if (angleA == 0) {
    rollE = -rollE;
  } else if (angleA == 90) {
    rollE = (rollE > 0 ? 180 : -180) - rollE;
  } else {
    throw ert_Error("%s:\nonly angle values 0, 90 are allowed", "void vlf_Specs::mirror( float angleA )");
  }
  panE = -panE;
}

float vlf_Specs::rollOverlap(float startA, float rangeA) const {
  const float start = vlf_wrapAngle(startA);
  const float ownStart = vlf_wrapAngle(rollE - rollDevE);
  // Either range may go on behind 180 degrees, where the other one begins at -180.
  const auto overlap = [&](float turnA) {
    return std::min(ownStart + turnA + 2 * rollDevE, start + rangeA) - std::max(ownStart + turnA, start);
  };
  return std::max({overlap(-360), overlap(0), overlap(360)});
}

bool vlf_Specs::matches(float tiltA, float panA, float rollA, float toleranceA) const {
  return std::abs(tiltA - tiltE) <= toleranceA + tiltDevE && std::abs(panA - panE) <= toleranceA + panDevE &&
         std::abs(vlf_wrapAngle(rollA - rollE)) <= toleranceA + rollDevE;
}
