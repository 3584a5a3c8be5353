#pragma once

#include "network_detectors/vin/Tracer.h"

// Cuts a patch around the way point and asks a float or 8-bit network about it. Elements of what the network answers
// tell whether the object is there, and correct its position, size and pose. Answers with an index of -1 are not used,
// limits below 0 are none.
class vin_NetTracer : public vin_JudgingTracer {
  ebs_CLASS(vin_NetTracer);

  void fields(ebs_Fields& fieldsA) override;
  void free() override { netE.release(); }

  // That of the network; 0 x 0 while a shared one is missing.
  vlf_PatchSize sampleSize() const override;
  void specs(const vlf_Specs& specsA) override { specsRefE = specsA; }
  void refGraph(const egp_SpatialGraph& graphA) override { refGraphRefE = graphA; }

  int32 evaluate(const eim_ByteImage& imageA, vlf_WayPoint& wayPointA) const override;
  void attachSharedData(const ebs_Object& sharedDataA) override { netE.attachSharedData(sharedDataA); }
  void detachSharedData(const ebs_Object& sharedDataA) override { netE.detachSharedData(sharedDataA); }

  // What the network sees: a vin_Image or a vin_Int8Image.
  template <class Image>
  void createInput(const eim_ByteImage& imageA, const vlf_WayPoint& wayPointA, const vin_ImageSize& sizeA,
                   Image& imageOutA) const;

  // The patch shows the object upright and in its reference size, as far as the way point knows them; the network then
  // corrects the way point's scale and roll.
  bool warpInputE = false;
  vin_TracerNet netE;
  int32 xIndexE = -1;  // how far the object lies from the middle of the patch, in pixels
  int32 yIndexE = -1;
  int32 lScaleIndexE = -1;  // as those of vlf_WayPoint
  int32 rollIndexE = -1;
  int32 tiltIndexE = -1;
  int32 panIndexE = -1;
  float rejThrE = -1;
  // Answers beyond them reject the object.
  float transLimitE = -1;
  float lScaleLimitE = -1;
  float rollLimitE = -1;
  int32 cosRollIndexE = -1;
  float cosRollLimitE = -1;  // the least cosine

 private:
  template <class Net>
  void look(const Net& netA, const eim_ByteImage& imageA, vlf_WayPoint& wayPointA, ets_FloatVec& answersA) const;
  void correct(const ets_FloatVec& answersA, vlf_WayPoint& wayPointA) const;
};
