#pragma once

#include "cues/egc/GaborTrafo.h"
#include "cues/egc/SpcTrafo.h"

// An image that makes a Gabor jet where one is asked for: the best for a few places of many images. It repeats beyond
// its sides, which must be divisible by 8. What a cache slot is for stands with egc_SpcTrafo.
class egc_APhSpcCueImg : public evc_CueImage {
  ebs_CLASS(egc_APhSpcCueImg);

  // Streams do not hold the image.
  void fields(ebs_Fields& fieldsA) override;
  void free() override;

  void setImage(const eim_Image& imageA, const egc_GaborParam& gaborParamA);

  int32 width() const override { return imageE.width(); }
  int32 height() const override { return imageE.height(); }
  using evc_CueImage::cue;
  const egc_APhCue& cue(float xA, float yA) const override { return cue(xA, yA, -1); }
  const egc_APhCue& cue(float xA, float yA, int32 cacheSlotA) const {
    return spcTrafoE.jet(xA, yA, imageE, cacheSlotA);
  }
  // Of some of the wavelets; the others are 0. These jets do not have unit length.
  const egc_APhCue& cue(float xA, float yA, int32 firstA, int32 countA, int32 cacheSlotA = -1) const {
    return spcTrafoE.jet(xA, yA, imageE, firstA, countA, cacheSlotA);
  }
  bool acceptsCue(const evc_Cue& cueA) const override { return cueA.isKindOf(egc_APhCue::staticClassId()); }
  const ebs_ClassId& cueCollectionClassId() const override;
  // Fills any array of jets.
  evc_CueCollection& extractCues(const ege_Cluster2D& clusterA, evc_CueCollection& outCueCollectionA) const override;

 private:
  eim_PyramidalImage imageE;
  egc_SpcTrafo spcTrafoE;
};

class egc_APhSpcTrf : public egc_GaborTrafo {
  ebs_CLASS(egc_APhSpcTrf);

  const ebs_ClassId& cueImageClassId() const override { return egc_APhSpcCueImg::staticClassId(); }
  evc_CueImage& transform(const eim_Image& imageA, evc_CueImage& outCueImageA) const override;
};
