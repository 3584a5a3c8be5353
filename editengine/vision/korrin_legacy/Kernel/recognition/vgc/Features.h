#pragma once

#include "cues/egc/SpcCueImage.h"
#include "foundation/ebs/ObjectCollection.h"
#include "images/eim/ByteImage.h"
#include "mathematics/egp/SpatialGraph.h"
#include "patch_detectors/vpf/Feature.h"

// What a vgc_Classifier asks about a face. A score above 0 speaks for the second class, one below for the first. A
// feature keeps buffers: one caller at a time.
class vgc_Feature : public ebs_Object {
 public:
  virtual float score(const eim_ByteImage& imageA, const egp_SpatialGraph& graphA) const = 0;
};

// Lets a patch feature look at the face in an upright window. A face that is smaller than the window, or that the
// picture cuts off by more than the border, scores 0.
class vgc_RectGenderFeature : public vgc_Feature {
  ebs_CLASS(vgc_RectGenderFeature);

  void fields(ebs_Fields& fieldsA) override;
  float score(const eim_ByteImage& imageA, const egp_SpatialGraph& graphA) const override;

  ebs_ObjectArrOf<vpf_Feature> featureArrE;  // the first one is asked
  int32 patchWidthE = 28;                    // of the window
  int32 patchHeightE = 28;
  float scaleStepE = 1.18921f;
  int32 borderWidthE = 2;  // pixels of the window's scale around it
  int32 borderHeightE = 2;
  egp_SpatialGraph refGraphE;  // where the landmarks lie in the window
  bool useSubimageE = false;   // with the grays of the face and its border spread evenly

 private:
  // The face with its border. The corner becomes that of the window there.
  eim_ByteImage subimage(const eim_ByteImage& imageA, float scaleA, const ets_Int2DVec& borderA,
                         ets_Float2DVec& cornerA) const;
};

// Features that measure Gabor jets on a small square picture of the face.
class vgc_GaborFeature : public vgc_Feature {
 protected:
  // The amplitudes of the jets at some places, one jet behind the other, after the face was brought to the reference
  // landmarks.
  ets_FloatVec amplitudes(const eim_ByteImage& imageA, const egp_SpatialGraph& graphA, const egp_SpatialGraph& refA,
                          int32 widthA, const egc_GaborParam& gaborParamA, const ege_Cluster2D& placesA) const;

 private:
  mutable ert_Scratch<egc_APhSpcCueImg> cueImageE;
};

// Shows the amplitudes to a patch feature as a mosaic: a tile for each wavelet, in it a pixel for each place of a grid
// that covers the face.
class vgc_GaborGenderFeature : public vgc_GaborFeature {
  ebs_CLASS(vgc_GaborGenderFeature);

  void fields(ebs_Fields& fieldsA) override;
  float score(const eim_ByteImage& imageA, const egp_SpatialGraph& graphA) const override;

  ebs_ObjectArrOf<vpf_Feature> featureArrE;  // the first one is asked
  int32 patchWidthE = 32;                    // of the mosaic
  int32 patchHeightE = 32;
  egp_SpatialGraph refGraphE;  // where the landmarks lie, in any place, in a face as wide as the mosaic
  int32 levelsE = 8;
  int32 orientationsE = 8;

 private:
  int32 gridSize() const;
};

// One amplitude, or the product of two, with its weight in the score.
//   feature indices   ( 5, -1 ): amplitude 5     ( 5, 7 ): amplitude 5 * amplitude 7
class vgc_LogLossGaborFeature : public vgc_GaborFeature {
  ebs_CLASS(vgc_LogLossGaborFeature);

  void fields(ebs_Fields& fieldsA) override;
  float score(const eim_ByteImage& imageA, const egp_SpatialGraph& graphA) const override;

  int32 featureDimensionE = 0;  // how many amplitudes there are: places * levels * orientations
  ets_Int2DVecArr featureIndicesE;
  ebs_FloatArr featureWeightsE;  // one for each pair of indices
  ege_Cluster2D gaborLocationsE;
  egp_SpatialGraph refGraphE;  // as the locations, in pixels of the working image
  // The wavelets; see egc_GaborParam.
  int32 levelsE = 8;
  int32 orientationsE = 8;
  float maximumE = 1.4f;
  float factorE = 0.8333f;
  float sigmaE = 4.63f;
  float precisionE = 6;
  int32 workSizeE = 128;  // of the working image, a square; divisible by 8
  float scoreAdjustFactorE = 0.1f;

 private:
  // Throws when numbers and indices do not fit each other.
  void check() const;
};
