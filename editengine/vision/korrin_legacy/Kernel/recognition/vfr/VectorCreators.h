#pragma once

#include "cues/egc/SpcCueImage.h"
#include "recognition/vfr/Enums.h"
#include "recognition/vfr/Face.h"
#include "recognition/vfr/FeatureVectorCreator.h"

// Feature vectors of faces in gray pictures. All bring the face to a reference graph first, whose nodes 0 and 1 are the
// eyes. Nodes are chosen by the number of a group, or all by -1.

// The pixels of the face, without their mean.
class vfr_DirectFeatureVectorCreator : public vfr_FeatureVectorCreator {
  ebs_CLASS(vfr_DirectFeatureVectorCreator);

  void fields(ebs_Fields& fieldsA) override;
  float process(const eim_Image& imageA, const egp_SpatialGraph& graphA, ets_FloatVec& vecA) const override;

  ebs_RefTo<egp_SpatialGraph> refGraphE;
  float eyeDistanceE = 100;               // in the picture of the face
  int32 imageWidthE = 128;                // and its width
  bool normalizeLandmarksE = false;       // each landmark lies on its reference; otherwise as near as one scale allows
  bool separateSymmetricHalvesE = false;  // the right half stands mirrored behind the left one
  bool normalizeVectorE = true;
  ebs_RefTo<ets_VectorMap> vectorMapE;
};

// What the next two have in common: they sample Gabor filters at landmarks. They keep the wavelets, which take longer
// to make than a face takes to sample.
class vfr_JetFeatureVectorCreator : public vfr_FeatureVectorCreator {
 public:
  int32 jetSize() const override { return gaborParamE.size(); }

  egc_GaborParam gaborParamE;
  ebs_RefTo<egp_SpatialGraph> refGraphE;
  int32 filterBitE = -1;     // the group of the landmarks
  int32 mirrorBitE = -1;     // the group of those that are seen as in a mirror; -1: none
  float eyeDistanceE = 100;  // in the picture of the face
  int32 workWidthE = 128;    // and its width
  bool backgroundSuppressionE = false;
  bool histEqualizationE = false;
  ebs_RefTo<ets_VectorMap> vectorMapE;

 protected:
  vfr_AlignedFace alignedFace(const eim_Image& imageA, const egp_SpatialGraph& graphA) const;
};

// Jets: the magnitudes or phases of the filters' answers, or both.
class vfr_GaborFeatureVectorCreator : public vfr_JetFeatureVectorCreator {
  ebs_CLASS(vfr_GaborFeatureVectorCreator);

  void fields(ebs_Fields& fieldsA) override;
  float process(const eim_Image& imageA, const egp_SpatialGraph& graphA, ets_FloatVec& vecA) const override;

  vfr_CmplVecDataType cmplVecDataTypeE = vfr_ABS_ONLY;
  bool normalizeVectorE = true;

 private:
  mutable ert_Scratch<egc_APhSpcCueImg> cueImageE;
};

// By how much phases around each landmark differ from what a plain wave would give.
class vfr_GradPhaseFeatureVectorCreator : public vfr_JetFeatureVectorCreator {
  ebs_CLASS(vfr_GradPhaseFeatureVectorCreator);

  void fields(ebs_Fields& fieldsA) override;
  float process(const eim_Image& imageA, const egp_SpatialGraph& graphA, ets_FloatVec& vecA) const override;

  float radiusE = 0;         // of the circle around each landmark, in wavelengths
  int32 displacementsE = 0;  // how many places there are on it
  bool trianglesE = false;   // also compares neighbours on it

 private:
  mutable ert_Scratch<std::vector<egc_APhSpcCueImg>> cueImagesE;  // one for each level
};

// The strength of the frequencies in a band, around each landmark. Sharp pictures can be trusted more.
class vfr_HighResFeatureVectorCreator : public vfr_FeatureVectorCreator {
  ebs_CLASS(vfr_HighResFeatureVectorCreator);

  void fields(ebs_Fields& fieldsA) override;
  float process(const eim_Image& imageA, const egp_SpatialGraph& graphA, ets_FloatVec& vecA) const override;

  ebs_RefTo<egp_SpatialGraph> refGraphE;
  float eyeDistanceE = 100;
  int32 patchWidthE = 32;
  int32 patchBitE = 12;    // the group of the landmarks
  bool warpImageE = true;  // each landmark lies on its reference; otherwise the reference follows the landmarks
  float fMinE = 0.5f;      // the band, in radians per pixel
  float fMaxE = 1.5f;
  bool normalizeVectorE = true;
  ebs_RefTo<ets_VectorMap> vectorMapE;
  ets_FloatVec frqProfileVecE;  // how strong the frequencies of a sharp face are, from the lowest to the highest
  float confFermiFactorE = 1;   // how steeply confidence falls without them
};

// Joins the vectors of several creators. Its confidence is their mean, by the size of the vectors.
class vfr_FeatureVectorCreatorArr : public vfr_FeatureVectorCreator {
  ebs_CLASS(vfr_FeatureVectorCreatorArr);

  void fields(ebs_Fields& fieldsA) override;
  float process(const eim_Image& imageA, const egp_SpatialGraph& graphA, ets_FloatVec& vecA) const override;

  ebs_ObjectArrOf<vfr_FeatureVectorCreator> arrE;
  bool weightByConfidenceE = false;
  bool normalizeVectorE = true;
  ebs_RefTo<ets_VectorMap> vectorMapE;
};
