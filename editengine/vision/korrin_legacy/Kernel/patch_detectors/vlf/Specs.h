#pragma once

#include "tracking/vde/RefDistance.h"

// An angle in degrees as it is between -180 and 180.
float vlf_wrapAngle(float angleA);

// The pose of the head that a feature was trained for, in degrees, and how far a head may differ from it.
class vlf_Specs : public ebs_Object {
  ebs_CLASS(vlf_Specs);

  void fields(ebs_Fields& fieldsA) override;

  void roll(float angleA);
  // As the mirrored feature needs it: 0 left to right, 90 top to bottom. Throws for other angles.
  void mirror(float angleA);
  // By how many degrees the range of rolls that the feature knows overlaps another range; negative when they are apart.
  float rollOverlap(float startA, float rangeA) const;
  bool matches(float tiltA, float panA, float rollA, float toleranceA) const;

  float tiltE = 0;
  float panE = 0;
  float rollE = 0;
  float tiltDevE = 0;
  float panDevE = 0;
  float rollDevE = 0;
  float transDevE = 0;  // in pixels
  float scaleDevE = -1;
  vde_RefDistance refDistanceE{0, 1, 0};

 protected:
  // All but the last.
  void poseFields(ebs_Fields& fieldsA);
};
