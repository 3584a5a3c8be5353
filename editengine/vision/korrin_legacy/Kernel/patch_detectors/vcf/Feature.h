#pragma once

#include "patch_detectors/vlf/Sequence.h"

// The cascades that look at colours. They work as those of the library vlf do, but each atom chooses one of the sums
// that a vcf_Image3C has for every pixel.

// What a cascade's values mean: only vcf_YUV0 exists.
enum vcf_ColorFormat : int32 { vcf_YRGB = 0, vcf_YUV0 = 1 };

// Has no reference distance.
class vcf_Specs : public vlf_Specs {
  ebs_CLASS(vcf_Specs);

  vcf_Specs() { scaleDevE = 0; }

  void fields(ebs_Fields& fieldsA) override;

  int32 colorFormatE = 1000;  // a vcf_ColorFormat
};

// Has no hits.
class vcf_Opinion : public vlf_Opinion {
  ebs_CLASS(vcf_Opinion);

  void fields(ebs_Fields& fieldsA) override;
};

// Its patches are windows on a vcf_Picture.
class vcf_Feature : public vlf_AnyFeature {
  ebs_ABSTRACT_CLASS(vcf_Feature);

  using Specs = vcf_Specs;

  vcf_Feature() = default;
  vcf_Feature(const vcf_Feature&) = default;

 protected:
  bool equals(const ebs_Object& objectA) const override { return objectA.isKindOf(staticClassId()); }
};

class vcf_Sequence : public vlf_SequenceOf<vcf_Feature> {
  ebs_CLASS(vcf_Sequence);
};
