#pragma once

#include "patch_detectors/vlf/ChannelArr.h"
#include "patch_detectors/vlf/ScanDetector.h"

// The face detector of recent models. A first stage of simple cascades, if there is one, tries windows on a grid; where
// any of them accepts, the main cascades for its pose look at every window around.
class vlf_AdvancedDetector : public vlf_ScanDetector {
  ebs_CLASS(vlf_AdvancedDetector);

  void fields(ebs_Fields& fieldsA) override;
  void init() const override;

  // Both ignore differences up to 0.1.
  bool changeRange(float minDistA, float maxDistA) override;
  bool changeRollRange(float startA, float extentA) override;
  // From 0 on each unit makes the main cascades run one stage less; below, a detection needs one hit more.
  bool changeSensitivity(float sensitivityA) override;
  bool addExclusion(const ets_IntRect& rectA) override;
  bool clearExclusions() override;

 protected:
  // With an image and a local detector, that refines the graph and gives its confidence.
  bool landmarks(const vde_DetInfo& infoA, const eim_Image* imageA, egp_SpatialGraph& graphA,
                 float& confA) const override;
  void look(Scan& scanA, int32 xA, int32 yA) const override;
  const vlf_Feature& channel(int32 indexA) const override { return mainChannelsE.channel(indexA); }

 private:
  float minDistanceE = 15;
  float maxDistanceE = 1e20f;
  float minRollE = -45;
  float maxRollE = 45;
  int32 internalSensitivityE = 0;   // the model's own
  int32 externalSensitivityE = -1;  // the user's
  vlf_ChannelArr preChannelsE;
  vlf_ChannelArr mainChannelsE;
  ebs_ObjectRef localDetectorE;
};
