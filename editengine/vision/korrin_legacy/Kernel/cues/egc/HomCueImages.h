#pragma once

#include "cues/egc/GaborTrafo.h"
#include "cues/egc/JetArrays.h"

// Images with a Gabor jet for each pixel, and the transforms that fill them. They take much memory and time to make,
// and none to ask. They repeat beyond their sides.

template <class JetArr>
class egc_HomCueImg : public evc_CueImage {
 public:
  using ebs_Object::init;
  void init(int32 widthA, int32 heightA, const egc_GaborParam& gaborParamA);
  int32 width() const override { return widthE; }
  int32 height() const override { return heightE; }
  // The jets, row by row.
  JetArr& cueArr() { return cueArrE; }

 protected:
  void imageFields(ebs_Fields& fieldsA, const char* widthLabelA, const char* heightLabelA);
  // The position in the array of a pixel.
  int32 index(int32 xA, int32 yA) const;

  int32 widthE = 0;
  int32 heightE = 0;
  JetArr cueArrE;
};

class egc_AbsHomCueImg : public egc_HomCueImg<egc_AbsHomCueArr> {
  ebs_CLASS(egc_AbsHomCueImg);

  void fields(ebs_Fields& fieldsA) override;
  // That of the nearest pixel.
  using evc_CueImage::cue;
  const egc_AbsCue& cue(float xA, float yA) const override;
  bool acceptsCue(const evc_Cue& cueA) const override { return cueA.isKindOf(egc_AbsCue::staticClassId()); }
  const ebs_ClassId& cueCollectionClassId() const override { return egc_AbsHomCueArr::staticClassId(); }
  evc_CueCollection& extractCues(const ege_Cluster2D& clusterA, evc_CueCollection& outCueCollectionA) const override;
};

class egc_APhHomCueImg : public egc_HomCueImg<egc_APhHomCueArr> {
  ebs_CLASS(egc_APhHomCueImg);

  void fields(ebs_Fields& fieldsA) override;
  // That of the nearest pixel, with its phases moved on to the position.
  using evc_CueImage::cue;
  const egc_APhCue& cue(float xA, float yA) const override;
  bool acceptsCue(const evc_Cue& cueA) const override { return cueA.isKindOf(egc_APhCue::staticClassId()); }
  // Throws: not available.
  evc_CueCollection& extractCues(const ege_Cluster2D& clusterA, evc_CueCollection& outCueCollectionA) const override;

 private:
  mutable ert_Scratch<egc_APhCue> cueE;
};

class egc_AbsHomTrf : public egc_FrqGaborTrafo {
  ebs_CLASS(egc_AbsHomTrf);

  const ebs_ClassId& cueImageClassId() const override { return egc_AbsHomCueImg::staticClassId(); }
  evc_CueImage& transform(const eim_Image& imageA, evc_CueImage& outCueImageA) const override;

 private:
  mutable ert_Scratch<ert_TmplArr<eim_FloatImage>> responsesE;
};

class egc_APhHomTrf : public egc_FrqGaborTrafo {
  ebs_CLASS(egc_APhHomTrf);

  const ebs_ClassId& cueImageClassId() const override { return egc_APhHomCueImg::staticClassId(); }
  evc_CueImage& transform(const eim_Image& imageA, evc_CueImage& outCueImageA) const override;

 private:
  mutable ert_Scratch<ert_TmplArr<eim_AbsPhaseImage>> responsesE;
};

// The jets at the points, of an image whose cues are amplitudes.
evc_CueCollection& egc_extractAbsCues(const evc_CueImage& cueImageA, const egc_GaborParam& gaborParamA,
                                      const ege_Cluster2D& clusterA, evc_CueCollection& outCueCollectionA);
