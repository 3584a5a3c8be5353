#pragma once

#include "foundation/ebs/ObjectCollection.h"
#include "patch_detectors/vpf/SearchFeature.h"
#include "tracking/vde/Detector.h"

class vpf_PoseFeature;

// Finds faces with features that look at integral images. The detections of all features compete; a detection's gdx is
// the number of its feature, which may have landmarks of its own in place of the detector's.
class vpf_SatDetector : public vde_Detector {
  ebs_CLASS(vpf_SatDetector);

  void fields(ebs_Fields& fieldsA) override;
  // Throws for settings that do not fit the features.
  void init() const override;
  void freeWorkMemory() override { scannerE->freeWorkMemory(); }

  const vpf_FeatureRef& features() const { return featureE; }
  int32 width() const override { return patchWidthE != -1 ? patchWidthE : featureSize().x; }
  int32 height() const override { return patchHeightE != -1 ? patchHeightE : featureSize().y; }
  const egp_SpatialGraph& refGraph() const override { return *refGraphE; }
  const egp_SpatialGraph& refGraph(int32 indexA) const override;

  int32 process(const eim_Image& imageA, const ets_IntRect& regionA, vde_DetInfoArr& infoArrA) const override;

  bool changeRange(float minDistA, float maxDistA) override;
  // False when the features do not handle rolls: they then look for upright faces only.
  bool changeRollRange(float startA, float extentA) override;

 protected:
  // The reference graph, turned, scaled and moved as the detection says.
  bool landmarks(const vde_DetInfo& infoA, const eim_Image* imageA, egp_SpatialGraph& graphA,
                 float& confA) const override;

  using Channels = std::vector<ebs_RefTo<vpf_Feature>>;

  // The channels, with which to search.
  virtual Channels setupFeature() const { return featureChannels("void vpf_SatDetector::init() const"); }
  // Those that are the features.
  Channels featureChannels(const char* signatureA) const;
  // Calls scanA( scanner, search ) at each scale of a region of the image.
  template <class Function>
  void forScales(const eim_ByteImage& imageA, const ets_IntRect& regionA, Function scanA) const;
  // Makes the detections in the region, of which none overlap, the result of a search. Without any, bestA is. Returns
  // their number.
  static int32 report(vde_DetInfo bestA, int32 minHitsA, const ets_IntRect& regionA, vde_DetInfoArr& infoArrA);

  int32 patchWidthE = -1;  // -1: that of the features
  int32 patchHeightE = -1;
  float minDefScaleE = 1;
  float maxDefScaleE = -1;  // below 0: as far as the image allows
  float scaleStepE = 1.07177f;
  float overlapThrE = 0.25f;
  int32 borderWidthE = 6;
  int32 borderHeightE = 8;
  ebs_RefTo<egp_SpatialGraph> refGraphE;
  int32 refId1E = 0;
  int32 refId2E = 1;
  int32 hitLimitE = 1;
  vpf_FeatureRef featureE;
  bool compactFeaturesE = false;
  float minContrastE = 0;  // the standard deviation, in grey levels, of a window to look at

  // In place of the defaults, once they are set.
  float minScaleE = -1;
  float maxScaleE = -1;
  float rollMinE = 0;
  float rollRangeE = 0;

  mutable ert_Scratch<Channels> channelsE;
  mutable ert_Scratch<vpf_SatScanner> scannerE;

 private:
  void readPreFilter(ebs_Fields& fieldsA);
  void readPreFeature(ebs_Fields& fieldsA);
  ets_Int2DVec featureSize() const;
};

// The same for several ranges of poses, each searched for by itself: its channels are the features, most of them
// vpf_PoseFeatures, and mirrored copies of those that ask for one. Streams do not take it for a vde_Detector.
class vpf_PyramidSatDetector : public vpf_SatDetector {
  ebs_CLASS(vpf_PyramidSatDetector);

  int32 channels() const;
  // Sets the distances to look for with the channel, between the nodes that it names, and returns their distance in the
  // patch. A maxDistA of 0 stands for the default. Without a vpf_PoseFeature nothing changes, and the result is 0.
  float setChannelParameter(int32 channelA, float minDistA, float maxDistA);
  // As process, with one channel, which must be a vpf_PoseFeature.
  int32 pyramidProcess(int32 channelA, const eim_ByteImage& imageA, const ets_IntRect& regionA,
                       vde_DetInfoArr& infoArrA) const;
  // Appends the channel's landmarks to the list. The gdx of what it finds is then their place there.
  void setGraphId(int32 channelA, ebs_ObjectList& graphListA);

 protected:
  Channels setupFeature() const override;
  bool equals(const ebs_Object& objectA) const override { return classId() == objectA.classId(); }
  // Takes a vpf_SatDetector.
  bool convertFrom(const ebs_Object& objectA) override;

 private:
  // Null when the channel is no vpf_PoseFeature. Throws when there is no such channel.
  vpf_PoseFeature* poseFeature(int32 channelA) const;
};
