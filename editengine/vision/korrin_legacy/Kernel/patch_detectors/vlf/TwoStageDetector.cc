#include "patch_detectors/vlf/TwoStageDetector.h"

#include <cmath>

void vlf_TwoStageDetector::init() const {
  const std::string signature = std::string("void ") + classId().name() + "::init() const";
  searchE.reset();
  const float distance = refDistance(signature.c_str());
  searchE->minScale = std::max(std::min(minDistanceE, maxDistanceE) / distance, 0.2f);
  searchE->maxScale = std::max(maxDistanceE / distance, 0.2f);
  const int64 sensitivity = int64(internalSensitivityE) + externalSensitivityE;
  searchE->minHits = static_cast<int32>(std::clamp<int64>(1 - sensitivity, 1, INT32_MAX));
  for (const vlf_ChannelArr* channels : {&preChannels(), &mainChannels()}) {
    const int32 patchWidth = channels->patchWidth(), patchHeight = channels->patchHeight();
    if (patchWidth > 0 && (patchWidth != width() || patchHeight != height())) {
      throw ert_Error("%s:\npatch size mismatch", signature.c_str());
    }
    channels->init(minRollE, std::max(maxRollE - minRollE, 0.0f), width(), height());
  }
  mainChannels().relaxStages(static_cast<int32>(std::clamp<int64>(sensitivity, 0, INT32_MAX)));
  if (mainChannels().patchWidth() == 0) throw ert_Error("%s:\nno active channels", processSignature());
  const vlf_ChannelArr& first = preChannels().size() > 0 ? preChannels() : mainChannels();
  startSearch(mainChannels().size() > 0 ? &first.channel(0) : nullptr);
}

std::span<const int32> vlf_TwoStageDetector::select(const vlf_Patch& windowA) const {
  if (prescreens()) {
    if (preChannels().prescreen(windowA, minVarianceE) == 0) return {};
    mainChannels().selectByPose(preChannels());
  }
  return mainChannels().selected();
}

bool vlf_TwoStageDetector::changeRange(float minDistA, float maxDistA) {
  if (std::abs(minDistA - minDistanceE) > 0.1f || std::abs(maxDistA - maxDistanceE) > 0.1f) {
    minDistanceE = minDistA;
    maxDistanceE = maxDistA;
    searchE.reset();
  }
  return true;
}

bool vlf_TwoStageDetector::changeRollRange(float startA, float extentA) {
  if (std::abs(startA - minRollE) > 0.1f || std::abs(startA + extentA - maxRollE) > 0.1f) {
    minRollE = startA;
    maxRollE = startA + extentA;
    searchE.reset();
  }
  return true;
}

bool vlf_TwoStageDetector::changeSensitivity(float sensitivityA) {
  const int32 sensitivity = ebs_round(sensitivityA);
  if (sensitivity != externalSensitivityE) searchE.reset();
  externalSensitivityE = sensitivity;
  return true;
}

bool vlf_TwoStageDetector::addExclusion(const ets_IntRect& rectA) {
  exclusionsE->push_back(rectA);
  return true;
}

bool vlf_TwoStageDetector::clearExclusions() {
  exclusionsE->clear();
  return true;
}
