#pragma once

#include <vector>

#include "foundation/ebs/ObjectCollection.h"
#include "foundation/ert/Scratch.h"
#include "patch_detectors/vpf/Feature.h"

// Tells by how much an object in a patch is turned. Its features are trained for angles that divide a quarter turn
// evenly, from 0 on; turned by quarters they serve the whole circle.
class vpf_RollEstimator : public ebs_Object {
  ebs_CLASS(vpf_RollEstimator);

  void fields(ebs_Fields& fieldsA) override;

  // Whether its features, if any, look at patches of this size.
  bool fits(int32 widthA, int32 heightA) const;
  // The angle from -180 to 180 degrees whose feature likes the patch best, of those less than half of rollRangeDegA
  // away from rollMidDegA. The first three arguments are those of the features' activity. scoreA becomes the best
  // activity; it is -FLT_MAX, and the angle 0, when there is no such feature.
  float estimate(const int32* satA, int32 satStrideA, float invDevA, float rollMidDegA, float rollRangeDegA,
                 float* scoreA = nullptr) const;

 private:
  const vpf_Feature& feature(int32 stepA) const;

  ebs_ObjectArrOf<vpf_Feature> featureArrE;
  mutable ert_Scratch<std::vector<ebs_RefTo<vpf_Feature>>> turnedE;  // for the steps behind the first quarter
};
