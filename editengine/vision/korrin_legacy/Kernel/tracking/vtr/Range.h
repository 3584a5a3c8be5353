#pragma once

#include "foundation/ebs/Object.h"

// Two values between which a tracker's quality or smoothness chooses. Texts may say [ 0.5, 0.9 ].
class vtr_Range : public ebs_Object {
  ebs_CLASS(vtr_Range);

  vtr_Range() = default;
  vtr_Range(float minA, float maxA) : minE(minA), maxE(maxA) {}

  void fields(ebs_Fields& fieldsA) override;

  // The greatest value for a quality of 0, the least for 1.
  float at(float qualityA) const { return maxE + (minE - maxE) * qualityA; }

  float minE = 0;  // may be the greater one
  float maxE = 0;
};
