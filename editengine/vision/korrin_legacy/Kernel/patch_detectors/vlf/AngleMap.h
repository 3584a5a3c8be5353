#pragma once

#include "foundation/ebs/Arrays.h"

// Corrects the angles that a detector reports, by linear interpolation between pairs of angles in degrees. 0 and 90
// stay, and negative angles are treated like positive ones. Texts may give the pairs as a list:
//   anchor list: 15 -> 20 30 -> 40 end_of_list
class vlf_AngleMap : public ebs_Object {
  ebs_CLASS(vlf_AngleMap);

  void fields(ebs_Fields& fieldsA) override;
  float map(float angleA) const;

 private:
  ebs_FloatArr srcArrE;  // ascending
  ebs_FloatArr dstArrE;
};
