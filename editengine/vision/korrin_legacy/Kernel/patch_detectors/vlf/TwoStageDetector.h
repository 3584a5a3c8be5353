#pragma once

#include "patch_detectors/vlf/ChannelArr.h"
#include "patch_detectors/vlf/ScanDetector.h"

// The detectors of recent models. A first stage of simple cascades, if there is one, tries windows on a grid; where any
// of them accepts, the main cascades for its pose look at every window around. A derived class brings the two stages.
class vlf_TwoStageDetector : public vlf_ScanDetector {
 public:
  void init() const override;

  // Both ignore differences up to 0.1.
  bool changeRange(float minDistA, float maxDistA) override;
  bool changeRollRange(float startA, float extentA) override;
  // From 0 on each unit makes the main cascades run one stage less; below, a detection needs one hit more.
  bool changeSensitivity(float sensitivityA) override;
  bool addExclusion(const ets_IntRect& rectA) override;
  bool clearExclusions() override;

 protected:
  virtual const vlf_ChannelArr& preChannels() const = 0;
  virtual const vlf_ChannelArr& mainChannels() const = 0;
  // For messages.
  virtual const char* processSignature() const = 0;
  int32 prescreens() const override { return preChannels().size(); }
  std::span<const int32> select(const vlf_Patch& windowA) const override;
  const vlf_AnyFeature& channel(int32 indexA) const override { return mainChannels().channel(indexA); }

  float minDistanceE = 15;
  float maxDistanceE = 1e20f;
  float minRollE = -45;
  float maxRollE = 45;
  int32 internalSensitivityE = 0;  // the model's own
  int32 externalSensitivityE = 0;  // the user's
};
