#pragma once

#include "images/eim/SegmLCByteImage.h"
#include "patch_detectors/vlf/Picture.h"

// The pictures on which cascades look at colours. Their integral images interleave four sums for each pixel: of the
// luminance, of the two chrominances, and one that is always 0. The sum c at ( x, y ) is row( y )[ 4 * x + c ].
constexpr int32 vcf_SUMS = 4;

// Three bytes for each pixel: luminance and chrominances. Takes over colour images; those of red, green and blue as
// they are.
class vcf_Image3C : public ebs_Object {
  ebs_CLASS(vcf_Image3C, ":\n");

  void fields(ebs_Fields& fieldsA) override;
  void free() override;

  int32 width() const { return widthE; }
  int32 height() const { return heightE; }
  // The bytes, row by row.
  const ebs_ByteArr& data() const { return dataE; }

  // Becomes a region of an image, reduced by scaleA. What the region has beyond the image is grey, or fades to grey as
  // a vlf_Border does. Of the image there is imageA: the part of it from cornerA on, halved levelA times, with
  // chrominance for every pixel. Returns where the upper left corner lies in the image, and the scale.
  ets_Float3DVec create(const eim_SegmLCByteImage& imageA, int32 levelA, const ets_Int2DVec& cornerA,
                        const ets_IntRect& regionA, float scaleA, int32 colorFormatA, float softeningA);
  void buildIntegrals(eim_IntImage& sumsA, eim_IntImage& squareSumsA) const;

 protected:
  bool convertFrom(const ebs_Object& objectA) override;

 private:
  void size(int32 widthA, int32 heightA);
  // Fills the inner part with a part of the image, stepA pixels of which make one.
  void resample(const eim_SegmLCByteImage& imageA, const ets_IntRect& partA, const ets_IntRect& innerA, double stepA);

  int32 widthE = 0;
  int32 heightE = 0;
  ebs_ByteArr dataE;
  int32 colorFormatE = 1000;  // 3 once it was created from a larger image
};

class vcf_PatchSize : public vlf_PatchSize {
  ebs_CLASS(vcf_PatchSize);
  using vlf_PatchSize::vlf_PatchSize;

  void fields(ebs_Fields& fieldsA) override;
};

// Integral images in older models. Nothing reads them.
class vcf_PatchBuf : public ebs_Object {
  ebs_CLASS(vcf_PatchBuf);

  void fields(ebs_Fields& fieldsA) override;

 private:
  ebs_IntArr linE;
  ebs_IntArr sqrE;
};

// A window on a vcf_Image3C.
class vcf_Patch : public vlf_Patch {
  ebs_CLASS(vcf_Patch);

  vcf_Patch() { sumsPerPixelE = vcf_SUMS; }
  vcf_Patch(const vlf_PatchSize& sizeA, const vcf_Image3C& imageA);

  void fields(ebs_Fields& fieldsA) override;
};

class vcf_Picture : public vlf_Picture {
 public:
  // To be called whenever the image has changed.
  void prepare(const vlf_PatchSize& windowSizeA);

  vcf_Image3C imageE;
};
