#pragma once

#include "foundation/ebs/ObjectCollection.h"
#include "patch_detectors/vpf/SizedFeature.h"

// Features that run one after the other on the same patch. Their activities are added; after each, the sum so far may
// reject the patch or accept it at once. For pixels only.
class vpf_Sequence : public vpf_SizedFeature {
  ebs_CLASS(vpf_Sequence);

  void fields(ebs_Fields& fieldsA) override;

  // With normalised output: below -0.5 for rejected patches, above 0.5 for those accepted early, and between for what
  // passed all features.
  float activity(const uint8* patchA, int32 imageWidthA, float avgA, float invDevA) const override;

 private:
  ebs_ObjectArrOf<vpf_Feature> featureArrE;
  ebs_FloatArr accThrArrE;  // after each feature; the last ones may lack theirs
  ebs_FloatArr rejThrArrE;
  bool normalizedOutputE = false;
};
