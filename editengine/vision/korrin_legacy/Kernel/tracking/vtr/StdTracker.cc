/*
 * Follows one face from image to image. For each image, process lets the flow move the landmarks,
 * has them revised when the flow fails or the revision interval is over, and searches with the
 * detector when that is due or the face is still missing. The steps hand the face on through
 * stateE, where a confidence that is not positive means that there is none.
 */
#include "tracking/vtr/StdTracker.h"

#include "mathematics/egp/Alignment.h"

void vtr_StdTracker::fields(ebs_Fields& fieldsA) {
  ebs_Object::fields(fieldsA);
  fieldsA.version(100, staticClassId());
  fieldsA("detector =            ", detectorE);
  fieldsA("revisor =             ", revisorE);
  fieldsA("flow =                ", flowE);
  fieldsA("filter =              ", filterE);
  fieldsA("graph sim thr =       ", graphSimThrE);
  fieldsA("detection interval =  ", detectionIntervalE);
  fieldsA("revision interval =   ", revisionIntervalE);
  fieldsA.optional("region =              ", regionE);
  searchFields(fieldsA, 22);
  // The filter is read before the smoothness, so it is told here.
  if (fieldsA.reading() && filterE) filterE->smoothness(smoothnessE);
}

void vtr_StdTracker::init() const {
  if (detectorE) detectorE->init();
  if (revisorE) revisorE->init();
  if (flowE) flowE->init();
  if (filterE) filterE->init();
}

// The landmarks stay: the face may still be near them.
void vtr_StdTracker::restart() const {
  vtr_ScanTracker::restart();
  stateE->confidence = -1;
  stateE->revisionTime = kNever;
  if (filterE) filterE->reset();
}

bool vtr_StdTracker::setSmoothness(float smoothnessA) {
  checkPart(smoothnessA, "smoothness", "setSmoothness");
  smoothnessE = smoothnessA;
  if (filterE) filterE->smoothness(smoothnessA);
  return bool(filterE);
}

bool vtr_StdTracker::setQuality(float qualityA) {
  checkPart(qualityA, "quality", "setQuality");
  qualityE = qualityA;
  return true;
}

int32 vtr_StdTracker::process(const eim_Image& imageA, double timeStampA, vde_TrackInfoArr& infoArrA) const {
  if (!detector()) return 0;
  const double now = advance(timeStampA);
  // Asked before follow and revise change the confidence: a face that was missing when the image
  // came is searched for even if the revision finds it.
  const bool isDetectionDue = !isTracking() || this->isDetectionDue();
  const bool isRevisionDue = !follow(imageA, now);
  if (isRevisionDue) revise(imageA, now);
  if (isDetectionDue || !isTracking()) detect(imageA, now);

  State& state = *stateE;
  if (isTracking() && flowE && (isRevisionDue || isDetectionDue)) flowE->init(imageA, state.graph);
  if (filterE) filterE->smooth(state.confidence, now, graphSimThrE.at(smoothnessE), state.graph);
  infoArrA.clear();
  if (isTracking()) infoArrA.append(vde_TrackInfo(state.graph, 0, state.confidence));
  return infoArrA.size();
}

bool vtr_StdTracker::isMoved(const egp_SpatialGraph& graphA) const {
  return egp_graphSim(graphA, stateE->graph) < graphSimThrE.at(smoothnessE);
}

bool vtr_StdTracker::follow(const eim_Image& imageA, double timeA) const {
  State& state = *stateE;
  if (isTracking()) {
    if (!flowE) return false;
    state.confidence = flowE->process(imageA, state.graph);
    if (!isTracking()) return false;
  }
  return !(timeA - state.revisionTime > revisionIntervalE.at(qualityE));
}

void vtr_StdTracker::revise(const eim_Image& imageA, double timeA) const {
  State& state = *stateE;
  state.revisionTime = timeA;
  // Stays so without a revisor, and process then falls back on a detection.
  state.confidence = -1;
  if (!revisorE || state.graph.nodeCount() == 0) return;
  if (revisorE->needsDetector()) revisorE->setDetector(detector());
  egp_SpatialGraph revised;
  state.confidence = revisorE->process(imageA, state.graph, revised);
  // Landmarks that hardly differ stay as the flow left them; the new confidence holds either way.
  if (isTracking() && isMoved(revised)) state.graph = revised;
}

void vtr_StdTracker::detect(const eim_Image& imageA, double timeA) const {
  State& state = *stateE;
  if (filterE) filterE->reset();
  // Not null here, as process returns early without a detector.
  vde_Detector& detector = *this->detector();
  prepareDetection(detector);
  vde_DetInfoArr infos;
  detector.process(imageA, regionE, infos);
  egp_SpatialGraph detected;
  float confidence = 0;
  if (const vde_DetInfo* const best = infos.best()) detector.graph(*best, imageA, detected, &confidence);
  // This asks for the old confidence, so the new one is stored afterwards. When nothing was
  // detected that is 0, and the face counts as lost.
  if (!isTracking() || isMoved(detected)) {
    state.graph = detected;
    state.revisionTime = timeA;
  }
  state.confidence = confidence;
}
