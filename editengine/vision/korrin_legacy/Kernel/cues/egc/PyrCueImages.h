#pragma once

#include "cues/egc/GaborTrafo.h"
#include "cues/egc/Jets.h"

// Images that keep the response of each wavelet as small as its frequencies allow, and make a Gabor jet of them when
// one is asked for. They repeat beyond their sides. Their sets of wavelets must be sorted.

template <class Response>
class egc_PyrCueImg : public evc_CueImage {
 public:
  int32 width() const override { return widthE; }
  int32 height() const override { return heightE; }

  // Throws when the set is not sorted.
  using ebs_Object::init;
  void init(int32 widthA, int32 heightA, const egc_GaborParam& gaborParamA);
  // One for each wavelet. Whoever fills them calls updateLevels.
  ert_TmplArr<Response>& responseArr() { return responseArrE; }
  void updateLevels();

 protected:
  void responseFields(ebs_Fields& fieldsA);
  void checkNotEmpty() const;

  int32 widthE = 0;
  int32 heightE = 0;
  egc_GaborParam gaborParamE;
  ert_TmplArr<Response> responseArrE;
  ebs_IntArr levelArrE;  // of each response, which is smaller than the image by 2^level
};

class egc_AbsPyrCueImg : public egc_PyrCueImg<eim_FloatImage> {
  ebs_CLASS(egc_AbsPyrCueImg);

  void fields(ebs_Fields& fieldsA) override;
  // That of the nearest pixel, or of the very position.
  using evc_CueImage::cue;
  const egc_AbsCue& cue(float xA, float yA) const override;
  bool acceptsCue(const evc_Cue& cueA) const override { return cueA.isKindOf(egc_AbsCue::staticClassId()); }
  const ebs_ClassId& cueCollectionClassId() const override;
  bool cueImageFlag() const override { return subPixelPrecisionE; }
  evc_CueCollection& extractCues(const ege_Cluster2D& clusterA, evc_CueCollection& outCueCollectionA) const override;

  bool subPixelPrecisionE = false;

 private:
  mutable ert_Scratch<egc_AbsCue> cueE;
};

class egc_APhPyrCueImg : public egc_PyrCueImg<eim_AbsPhaseImage> {
  ebs_CLASS(egc_APhPyrCueImg);

  void fields(ebs_Fields& fieldsA) override;
  // Also takes the frequency that the transform took out of each response; its phases have it again.
  void init(int32 widthA, int32 heightA, const egc_GaborParam& gaborParamA, const ets_Float2DVecArr& kOffsetArrA);

  // That of the nearest pixel.
  using evc_CueImage::cue;
  const egc_APhCue& cue(float xA, float yA) const override;
  bool acceptsCue(const evc_Cue& cueA) const override { return cueA.isKindOf(egc_APhCue::staticClassId()); }
  // Throws: not available.
  evc_CueCollection& extractCues(const ege_Cluster2D& clusterA, evc_CueCollection& outCueCollectionA) const override;

 private:
  ets_Float2DVecArr kOffsetArrE;
  mutable ert_Scratch<egc_APhCue> cueE;
};

class egc_AbsPyrTrf : public egc_FrqGaborTrafo {
  ebs_CLASS(egc_AbsPyrTrf);

  void fields(ebs_Fields& fieldsA) override;
  bool isEquivalent(const evc_Trafo& trafoA) const override;
  const ebs_ClassId& cueImageClassId() const override { return egc_AbsPyrCueImg::staticClassId(); }
  evc_CueImage& transform(const eim_Image& imageA, evc_CueImage& outCueImageA) const override;

  bool subPixelPrecisionE = false;
};

class egc_APhPyrTrf : public egc_FrqGaborTrafo {
  ebs_CLASS(egc_APhPyrTrf);

  const ebs_ClassId& cueImageClassId() const override { return egc_APhPyrCueImg::staticClassId(); }
  evc_CueImage& transform(const eim_Image& imageA, evc_CueImage& outCueImageA) const override;
};
