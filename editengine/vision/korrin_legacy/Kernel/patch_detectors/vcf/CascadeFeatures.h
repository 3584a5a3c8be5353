#pragma once

#include "patch_detectors/vcf/Feature.h"
#include "patch_detectors/vcf/Image3C.h"
#include "patch_detectors/vlf/CompactQuadFeature.h"
#include "patch_detectors/vlf/CompactRectFeature.h"
#include "patch_detectors/vlf/CompactWaveFeature.h"

// The grid of an atom that looks at one of the sums.
struct vcf_CellGrid : vlf_CellGrid {
  vlf_Cells cells(const vlf_Patch& patchA) const {
    const int32 corner = vcf_SUMS * xE + colorE + yE * patchA.intWidthE;
    return {patchA.sumPtrE + corner, patchA.squareSumPtrE + corner, vcf_SUMS * wE, hE * patchA.intWidthE, wE * hE};
  }
  // The color, which streams hold as numbers of several kinds.
  template <class Number>
  void colorField(ebs_Fields& fieldsA) {
    Number color = colorE;
    fieldsA.value(color);
    if (color >= vcf_SUMS) fieldsA.error("invalid color");
    colorE = static_cast<uint8>(color);
  }

  uint8 colorE = 0;  // the sum of a pixel
};

struct vcf_RectData : vcf_CellGrid, vlf_RectPattern {
  static constexpr char kName[] = "vcf_RectData";

  void check() const {}  // the reader has seen to the shape
  void fields(ebs_Fields& fieldsA);
  ebs_VALUE_CLASS;
};

struct vcf_QuadData : vcf_CellGrid, vlf_QuadPattern {
  static constexpr char kName[] = "vcf_QuadData";

  void fields(ebs_Fields& fieldsA);
  ebs_VALUE_CLASS;
};

struct vcf_WaveData : vcf_CellGrid, vlf_WavePattern {
  static constexpr char kName[] = "vcf_WaveData";

  void fields(ebs_Fields& fieldsA);
  ebs_VALUE_CLASS;
};

class vcf_RectFeature : public vlf_RectCascade<vcf_RectFeature, vcf_RectData, vcf_Feature> {
  ebs_CLASS(vcf_RectFeature);

  void fields(ebs_Fields& fieldsA) override;
};

class vcf_QuadFeature : public vlf_QuadCascade<vcf_QuadFeature, vcf_QuadData, vcf_Feature> {
  ebs_CLASS(vcf_QuadFeature);
};

class vcf_WaveFeature : public vlf_WaveCascade<vcf_WaveFeature, vcf_WaveData, vcf_Feature> {
  ebs_CLASS(vcf_WaveFeature);
};
