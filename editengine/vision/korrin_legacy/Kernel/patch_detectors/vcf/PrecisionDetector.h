#pragma once

#include "patch_detectors/vcf/Feature.h"
#include "patch_detectors/vlf/AngleMap.h"
#include "patch_detectors/vlf/TwoStageDetector.h"

class vcf_AngleMap : public vlf_AngleMap {
  ebs_CLASS(vcf_AngleMap);
};

// Of vcf_Features.
class vcf_ChannelArr : public vlf_ChannelArr {
  ebs_CLASS(vcf_ChannelArr);

  void fields(ebs_Fields& fieldsA) override;
  // Counts from all stages, whatever the model has active.
  void relaxStages(int32 stagesA) const override;
};

// Finds faces by their colours too. It needs an eim_SegmLCByteImage. So that the memory suffices, the image is searched
// in tiles.
class vcf_PrecisionDetector : public vlf_TwoStageDetector {
  ebs_CLASS(vcf_PrecisionDetector);

  vcf_PrecisionDetector();

  void fields(ebs_Fields& fieldsA) override;
  void init() const override;

  // The strongest only, so many; below 0 all. The search ends once it has hits enough for them.
  bool changeMaxObjects(float maxObjectsA) override;

 protected:
  void scan(const eim_Image& imageA, const ets_IntRect& regionA, float maxScaleA, vlf_HitList& hitsA) const override;
  const vlf_ChannelArr& preChannels() const override { return preChannelsE; }
  const vlf_ChannelArr& mainChannels() const override { return mainChannelsE; }
  const char* processSignature() const override;
  float refDistance(const char* signatureA) const override;

 private:
  // The tiles of a region with its border, overlapping by half a patch on each side.
  std::vector<ets_IntRect> tiles(const ets_IntRect& regionA, float scaleA) const;

  int32 splitSizeE = 65000;  // of the largest tile, in pixels of the patch
  int32 downscaleExpE = 0;   // how much the last step of the reduction may be, as a power of 2
  float refDistanceE = 0;    // of the object that fills a patch
  vcf_ChannelArr preChannelsE;
  vcf_ChannelArr mainChannelsE;
  float maxObjectsE = -1;
  float detectionsPerObjectE = 210;
};
