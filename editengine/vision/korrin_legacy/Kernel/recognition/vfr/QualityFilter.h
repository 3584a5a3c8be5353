#pragma once

#include "foundation/ert/Scratch.h"
#include "images/eim/ByteImage.h"
#include "tracking/epi/Module.h"

// What vfr_QualityFilter finds out about a face. The face is what its outermost landmarks enclose. Where it has nothing
// to measure, as without pixels or with a single gray, the numbers of type float are infinite or none.
struct vfr_Quality {
  // The middle frequencies over all others: the sharper the picture, the higher. Small faces, which the working image
  // enlarges, have only low frequencies, and need lower bands for it.
  float frequencyRatio = 0;
  float quality = 0;   // 100 * frequencyRatio / contrast: rises where a picture is blurred, dark or pale
  float nodeMean = 0;  // of the grays around the selected landmarks
  float contrast = 0;  // their variance / rangeBits^2

  // Grays of the face in the original picture.
  int32 minimum = 255;
  int32 maximum = 0;
  int32 rangeBits = 0;  // how many bits the difference has
  int32 levelBits = 0;  // and the number of the grays, without the brightest, that occur more than 10 times

  bool saturated = false;    // overexposed, or with a reflection
  int32 saturatedCount = 0;  // pixels of the aligned face that are nearly as bright as the maximum
  ebs_IntArr nodeFlags;      // of each reference landmark: 0 where the face is saturated, else 1

  // Only on request:
  egp_SpatialGraph graph;        // the reference landmarks as they lie on the aligned face
  eim_ByteImage saturationMask;  // of the original picture's size: 0 where the face is saturated, else 1
};

// Judges how fit a face is for being recognised: how sharp the picture is, how much contrast it has, and whether parts
// of it are too bright. The carrier stays as it is.
class vfr_QualityFilter : public epi_Module {
  ebs_CLASS(vfr_QualityFilter);

  void fields(ebs_Fields& fieldsA) override;

  // Of the last face.
  const vfr_Quality& quality() const { return *qualityE; }

  ebs_RefTo<egp_SpatialGraph> refGraphE;      // where the landmarks lie in the working image
  float scaleFactorE = 1.3f;                  // of these landmarks about their centre
  int32 workWidthE = 128;                     // of the working image, a square: a power of two from 8 on
  int32 lowFrequencyBandE = 0;                // divides those below the middle ones, which no measure tells apart
  int32 middleFrequencyBandE = 20;            // the middle frequencies lie between this radius
  int32 highFrequencyBandE = 60;              // and this one
  int32 saturationRangeE = 10;                // pixels so much darker than the maximum are saturated too
  ebs_IntArr featureNodeOnOffE;               // 1 for each reference landmark that the contrast is measured at
  int32 saturationIntensityThresholdE = 200;  // a face whose maximum is not above this,
  int32 saturationAreaThresholdE = 20;        // or with no more saturated pixels than this, is not saturated
  bool outputFurtherInfoE = false;

 protected:
  void inProcess() const override;

 private:
  // Brighter pixels are saturated, when any are.
  int64 saturationThreshold() const { return int64(qualityE->maximum) - saturationRangeE; }

  // Each fills its part of the result. An aligned face is the working image.
  void measureContrast(const eim_ByteImage& alignedFaceA, const egp_SpatialGraph& refA) const;
  void measureFrequencies(const eim_ByteImage& alignedFaceA, const ets_FloatPolygon& hullA) const;
  void findSaturation(const eim_ByteImage& imageA, const egp_SpatialGraph& faceA, const egp_SpatialGraph& refA) const;
  void showSaturation(const eim_ByteImage& imageA, const ets_FloatPolygon& hullA) const;

  mutable ert_Scratch<vfr_Quality> qualityE;
};
