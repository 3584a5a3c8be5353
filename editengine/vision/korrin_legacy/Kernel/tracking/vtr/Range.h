#pragma once

#include "foundation/ebs/Object.h"

// Two values between which a tracker's quality or smoothness chooses. Texts may say [ 0.5, 0.9 ].
class vtr_Range : public ebs_Object {
  ebs_CLASS(vtr_Range);

  vtr_Range() = default;
  vtr_Range(float minA, float maxA) : minE(minA), maxE(maxA) {}

  void fields(ebs_Fields& fieldsA) override;

  float minE = 0;  // may be the greater one
  float maxE = 0;
};
