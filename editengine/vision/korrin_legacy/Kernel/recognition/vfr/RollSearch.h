#pragma once

#include "tracking/vde/Detector.h"

// Finds turned faces with a detector for upright ones, by looking at the image turned by one angle after the other. Its
// fields are part of a finder module's.
class vfr_RollSearch {
 public:
  // The step, in degrees, is for models that do not tell one. Without any, other angles than 0 are refused.
  explicit vfr_RollSearch(float stepA = 0) : slantStepAngleDegE(stepA) {}

  void fields(ebs_Fields& fieldsA, int32 sinceA = 0);

  // Looks for rolls from -angleA to angleA degrees, in the steps that the model gives; the second form changes these.
  // An angle of 0 is for upright faces only. Both throw for other numbers.
  void setRange(float angleA, const char* signatureA);
  void setRange(float stepA, float angleA, const char* signatureA);

  // Asks the detector to find turned faces by itself. When it cannot, the answer is false, unless no rolls are wanted:
  // process is there for that.
  bool delegate(vde_Detector& detectorA) const;
  // As the detector's process, on turned images.
  int32 process(const vde_Detector& detectorA, const eim_Image& imageA, vde_DetInfoArr& infoArrA) const;

 private:
  // In degrees; no steps for the image as it is.
  float slantStartAngleDegE = 0;
  float slantStepAngleDegE;
  int32 slantStepsE = 0;
};
