#pragma once

#include "patch_detectors/vlf/TwoStageDetector.h"

// The face detector of recent models, for grey pictures.
class vlf_AdvancedDetector : public vlf_TwoStageDetector {
  ebs_CLASS(vlf_AdvancedDetector);

  vlf_AdvancedDetector() { externalSensitivityE = -1; }

  void fields(ebs_Fields& fieldsA) override;

 protected:
  const vlf_ChannelArr& preChannels() const override { return preChannelsE; }
  const vlf_ChannelArr& mainChannels() const override { return mainChannelsE; }
  const char* processSignature() const override;
  // With an image and a local detector, that refines the graph and gives its confidence.
  bool landmarks(const vde_DetInfo& infoA, const eim_Image* imageA, egp_SpatialGraph& graphA,
                 float& confA) const override;

 private:
  vlf_ChannelArr preChannelsE;
  vlf_ChannelArr mainChannelsE;
  ebs_ObjectRef localDetectorE;
};
