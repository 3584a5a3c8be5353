#include "patch_detectors/vlf/AdvancedDetector.h"

#include <cmath>

#include "tracking/vde/LocalDetector.h"

void vlf_AdvancedDetector::fields(ebs_Fields& fieldsA) {
  ebs_Object::fields(fieldsA);
  fieldsA.version(102, staticClassId());
  fieldsA("patch size =                  ", groupingE.patchSizeE);
  fieldsA("min distance =                ", minDistanceE);
  fieldsA("max distance =                ", maxDistanceE);
  fieldsA("min roll =                    ", minRollE);
  fieldsA("max roll =                    ", maxRollE);
  fieldsA("internal sensitivity =        ", internalSensitivityE, 102);
  fieldsA(fieldsA.version() < 102 ? "sensitivity =" : "external sensitivity =        ", externalSensitivityE);
  fieldsA("min variance =                ", minVarianceE);
  fieldsA("scale step =                  ", scaleStepE);
  fieldsA("border width =                ", borderE.widthE);
  fieldsA("border height =               ", borderE.heightE);
  fieldsA("border softening =            ", borderE.softeningE);
  fieldsA("use border in eff max scale = ", useBorderInEffMaxScaleE);
  fieldsA("section height =              ", sectionHeightE);
  fieldsA("overlap thr =                 ", groupingE.overlapThrE);
  fieldsA("outlier roll dev =            ", groupingE.outlierRollDevE);
  fieldsA("outlier log scale dev =       ", groupingE.outlierLogScaleDevE);
  fieldsA("outlier center dev =          ", groupingE.outlierCenterDevE);
  fieldsA("roll refinement =             ", rollRefinementE);
  fieldsA("ref graph =                   ", refGraphE);
  fieldsA("ref id 1 =                    ", refId1E);
  fieldsA("ref id 2 =                    ", refId2E);
  fieldsA("pre channels =                ", preChannelsE);
  fieldsA("main channels =               ", mainChannelsE);
  fieldsA("pan map =                     ", panMapE);
  fieldsA("tilt map =                    ", tiltMapE);
  fieldsA("local detector =              ", localDetectorE, 101);
  if (fieldsA.reading()) searchE.reset();
}

void vlf_AdvancedDetector::init() const {
  constexpr char kSignature[] = "void vlf_AdvancedDetector::init() const";
  searchE.reset();
  const float distance = refDistance(kSignature);
  searchE->minScale = std::max(std::min(minDistanceE, maxDistanceE) / distance, 0.2f);
  searchE->maxScale = std::max(maxDistanceE / distance, 0.2f);
  const int64 sensitivity = int64(internalSensitivityE) + externalSensitivityE;
  searchE->minHits = static_cast<int32>(std::clamp<int64>(1 - sensitivity, 1, INT32_MAX));
  for (const vlf_ChannelArr* channels : {&preChannelsE, &mainChannelsE}) {
    const int32 patchWidth = channels->patchWidth(), patchHeight = channels->patchHeight();
    if (patchWidth > 0 && (patchWidth != width() || patchHeight != height())) {
      throw ert_Error("%s:\npatch size mismatch", kSignature);
    }
    channels->init(minRollE, std::max(maxRollE - minRollE, 0.0f), width(), height());
  }
  mainChannelsE.relaxStages(static_cast<int32>(std::clamp<int64>(sensitivity, 0, INT32_MAX)));
  if (mainChannelsE.size() == 0) {
    throw ert_Error("%s:\nno active channels",
                    "int32 vlf_AdvancedDetector::process( const eim_ByteImage& imageA, const ets_IntRect& regionA, "
                    "vde_DetInfoArr& infoArrA ) const");
  }
  searchE->scanStep = (preChannelsE.size() > 0 ? preChannelsE : mainChannelsE).channel(0).scanStep();
  checkSearch();
  searchE->isReady = true;
}

void vlf_AdvancedDetector::look(Scan& scanA, int32 xA, int32 yA) const {
  if (preChannelsE.size() == 0) {
    mainChannelsE.evaluateAll(scanA.picture.window(xA, yA), scanA.hits);
  } else if (preChannelsE.prescreen(scanA.picture.window(xA, yA), minVarianceE) > 0) {
    mainChannelsE.selectByPose(preChannelsE);
    scanA.forWindowsAround(xA, yA,
                           [&](const vlf_Patch& window) { mainChannelsE.evaluateSelected(window, scanA.hits); });
  }
}

bool vlf_AdvancedDetector::changeRange(float minDistA, float maxDistA) {
  if (std::abs(minDistA - minDistanceE) > 0.1f || std::abs(maxDistA - maxDistanceE) > 0.1f) {
    minDistanceE = minDistA;
    maxDistanceE = maxDistA;
    searchE.reset();
  }
  return true;
}

bool vlf_AdvancedDetector::changeRollRange(float startA, float extentA) {
  if (std::abs(startA - minRollE) > 0.1f || std::abs(startA + extentA - maxRollE) > 0.1f) {
    minRollE = startA;
    maxRollE = startA + extentA;
    searchE.reset();
  }
  return true;
}

bool vlf_AdvancedDetector::changeSensitivity(float sensitivityA) {
  const int32 sensitivity = ebs_toInt32(std::rint(sensitivityA));
  if (sensitivity != externalSensitivityE) searchE.reset();
  externalSensitivityE = sensitivity;
  return true;
}

bool vlf_AdvancedDetector::addExclusion(const ets_IntRect& rectA) {
  exclusionsE->push_back(rectA);
  return true;
}

bool vlf_AdvancedDetector::clearExclusions() {
  exclusionsE->clear();
  return true;
}

bool vlf_AdvancedDetector::landmarks(const vde_DetInfo& infoA, const eim_Image* imageA, egp_SpatialGraph& graphA,
                                     float& confA) const {
  vlf_ScanDetector::landmarks(infoA, imageA, graphA, confA);
  if (imageA && localDetectorE) {
    confA = localDetectorE.object<vde_LocalDetector>().process(*imageA, graphA, graphA);
  }
  return true;
}
