#pragma once

#include "cues/egc/FrqTrafo.h"
#include "cues/evc/CueImage.h"

// What the transforms from images to Gabor jets have in common.
class egc_GaborTrafo : public evc_Trafo {
 public:
  void fields(ebs_Fields& fieldsA) override;

  // Whether both are of one class with equal sets of wavelets.
  bool isEquivalent(const evc_Trafo& trafoA) const override;

  const egc_GaborParam& gaborParam() const { return gaborParamE; }
  virtual void setGaborParam(const egc_GaborParam& gaborParamA) { gaborParamE = gaborParamA; }

 protected:
  // The cue image as one of the class that the transform fills; throws for another.
  template <class CueImage>
  CueImage& output(evc_CueImage& outCueImageA) const;

  egc_GaborParam gaborParamE;
};

// Those that go through the spectrum of the image. What they prepare for one size of images serves until they get
// another.
class egc_FrqGaborTrafo : public egc_GaborTrafo {
 public:
  void fields(ebs_Fields& fieldsA) override;
  void setGaborParam(const egc_GaborParam& gaborParamA) override;
  // And not prepared for different sizes.
  bool isEquivalent(const evc_Trafo& trafoA) const override;

 protected:
  // The responses of all wavelets to an image, as egc_FrqTrafo gives them.
  template <class Response>
  const egc_FrqTrafo& responses(const eim_Image& imageA, ert_TmplArr<Response>& responsesA) const;

 private:
  mutable ert_Scratch<egc_FrqTrafo> frqTrafoE;
  mutable ert_Scratch<eim_ComplexImage> frqImageE;
};

template <class CueImage>
CueImage& egc_GaborTrafo::output(evc_CueImage& outCueImageA) const {
  auto* const image = dynamic_cast<CueImage*>(&outCueImageA);
  if (!image) {
    throw ert_Error(
        "evc_CueImage& %s::transform( const eim_Image& imageA, evc_CueImage& outCueImageA ) const: outCueImageA '%s' "
        "must be '%s'",
        classId().name(), outCueImageA.classId().name(), cueImageClassId().name());
  }
  return *image;
}

template <class Response>
const egc_FrqTrafo& egc_FrqGaborTrafo::responses(const eim_Image& imageA, ert_TmplArr<Response>& responsesA) const {
  if (frqTrafoE->imageWidth() != imageA.width()) frqTrafoE->init(gaborParamE, imageA.width());
  frqTrafoE->createFrqImage(imageA, *frqImageE);
  responsesA.size(gaborParamE.size());
  for (int32 i = 0; i < responsesA.size(); ++i) frqTrafoE->response(i, *frqImageE, responsesA[i]);
  return *frqTrafoE;
}
