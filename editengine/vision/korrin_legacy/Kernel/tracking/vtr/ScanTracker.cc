/*
 * Keeps the search settings of trackers that find objects by a detector, and the clock that tells
 * them when to search. A derived tracker gets its detector checked by detector(), passes the time
 * of each image to advance(), and calls prepareDetection() just before it searches. The clock
 * changes in const functions, and restart() sets it back.
 */
#include "tracking/vtr/ScanTracker.h"

void vtr_ScanTracker::searchFields(ebs_Fields& fieldsA, size_t labelWidthA) {
  const auto field = [&](std::string label, auto& value) {
    label.resize(std::max(label.size(), labelWidthA), ' ');
    fieldsA(label.c_str(), value);
  };
  field("scale range =", scaleRangeE);
  field("roll range =", rollRangeE);
  field("pan range =", panRangeE);
  field("tilt range =", tiltRangeE);
  field("detector sensitivity =        ", detectorSensitivityE);
  field("detector sensitivity offset = ", detectorSensitivityOffsetE);
  field("quality =", qualityE);
  field("smoothness =", smoothnessE);
  field("frame rate =", frameRateE);
}

bool vtr_ScanTracker::setRegion(const ets_IntRect& regionA) {
  regionE = regionA;
  return true;
}

bool vtr_ScanTracker::setScaleRange(float minA, float maxA) {
  scaleRangeE = vtr_Range(minA, maxA);
  return true;
}

bool vtr_ScanTracker::setRollRange(float startA, float extentA) {
  // Kept as both ends: a start of -30 and an extent of 60 become -30 to 30, and prepareDetection
  // turns them back.
  rollRangeE = vtr_Range(startA, startA + extentA);
  return true;
}

bool vtr_ScanTracker::setPanRange(float startA, float extentA) {
  panRangeE = vtr_Range(startA, startA + extentA);
  return true;
}

bool vtr_ScanTracker::setTiltRange(float startA, float extentA) {
  tiltRangeE = vtr_Range(startA, startA + extentA);
  return true;
}

bool vtr_ScanTracker::setSensitivity(float sensitivityA) {
  detectorSensitivityE = sensitivityA;
  return true;
}

void vtr_ScanTracker::checkPart(float valueA, const char* nameA, const char* functionA) const {
  // NaN fails these comparisons and so throws as well.
  if (valueA >= 0 && valueA <= 1) return;
  throw ert_Error("bool %s::%s( float %sA ):\n%s out of range (allowed range is 0.0 ... 1.0)", classId().name(),
                  functionA, nameA, nameA);
}

vde_Detector* vtr_ScanTracker::detector() const {
  vde_Detector* const detector = dynamic_cast<vde_Detector*>(detectorE.ptr());
  if (detector || !detectorE) return detector;
  throw ert_Error(
      "int32 %s::process( const eim_Image& imageA, double timeStampA, vde_TrackInfoArr& infoArrA ) const:\nwrong "
      "detector (%s) attached",
      classId().name(), detectorE->classId().name());
}

double vtr_ScanTracker::advance(double timeStampA) const {
  if (timeStampA >= 0) {
    // The restart resets the clock too, so it must come before the new time is stored. An equal
    // time goes on with the same film.
    if (timeStampA < clockE->now) restart();
    clockE->now = timeStampA;
  } else {
    // At a rate of 30, the first image after a restart is at 1/30 s, the second at 2/30 s.
    clockE->now += 1 / (frameRateE > 0 ? frameRateE : 30);
  }
  return clockE->now;
}

void vtr_ScanTracker::prepareDetection(vde_Detector& detectorA) const {
  clockE->detectionTime = clockE->now;
  detectorA.changeRange(scaleRangeE.minE, scaleRangeE.maxE);
  detectorA.changeRollRange(rollRangeE.minE, rollRangeE.maxE - rollRangeE.minE);
  detectorA.changePanRange(panRangeE.minE, panRangeE.maxE - panRangeE.minE);
  detectorA.changeTiltRange(tiltRangeE.minE, tiltRangeE.maxE - tiltRangeE.minE);
  detectorA.changeSensitivity(detectorSensitivityE + detectorSensitivityOffsetE);
}
