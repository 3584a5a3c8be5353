/*
 * Follows one object from the image in which it was detected. init must come first and bring a
 * detector, as process throws without one; process then moves the landmarks by the flow or
 * measures them anew with the revisor. When measured landmarks differ enough from the present
 * ones, they replace them and the flow starts again from there. inject does the same with the
 * result of a separate detection.
 */
#include "tracking/vtr/Track.h"

#include "mathematics/egp/Alignment.h"
#include "tracking/vtr/Version.h"

void vtr_StdTrack::fields(ebs_Fields& fieldsA) {
  ebs_Object::fields(fieldsA);
  vtr_version(fieldsA, staticClassId());
  fieldsA("revisor =           ", revisorE);
  fieldsA("flow =              ", flowE);
  fieldsA("filter =            ", filterE);
  fieldsA("graph sim thr =     ", graphSimThrE);
  fieldsA("revision interval = ", revisionIntervalE);
  fieldsA("quality =           ", qualityE);
  fieldsA("smoothness =        ", smoothnessE);
  if (fieldsA.reading()) smoothness(smoothnessE);
}

void vtr_StdTrack::smoothness(float smoothnessA) {
  smoothnessE = smoothnessA;
  if (filterE) filterE->smoothness(smoothnessA);
}

void vtr_StdTrack::init() const {
  if (revisorE) revisorE->init();
  if (flowE) flowE->init();
  if (filterE) filterE->init();
}

void vtr_StdTrack::init(vde_Detector* detectorPtrA, const eim_Image& imageA, const egp_SpatialGraph& graphA,
                        float confidenceA, double timeA, int32 idA) {
  constexpr char kSignature[] =
      "void vtr_StdTrack::init( vde_Detector* detectorPtrA, const eim_Image& imageA, const egp_SpatialGraph& graphA, "
      "float confidenceA, double timeA, int32 idA )";
  // Both are checked before the state changes, since restart and process use them without asking.
  if (!revisorE) throw ert_Error("%s:\nno revisor\n", kSignature);
  if (!flowE) throw ert_Error("%s:\nno flow\n", kSignature);
  revisorE->setDetector(detectorPtrA);
  stateE->detector = detectorPtrA;
  stateE->id = idA;
  restart(imageA, graphA, confidenceA, timeA);
}

void vtr_StdTrack::restart(const eim_Image& imageA, const egp_SpatialGraph& graphA, float confidenceA, double timeA) {
  State& state = *stateE;
  state.revisionTime = timeA;
  state.graph = graphA;
  state.baseConfidence = state.confidence = confidenceA;
  flowE->init(imageA, state.graph);
  // What the filter has learnt belongs to the former landmarks.
  if (filterE) filterE->reset();
}

float vtr_StdTrack::process(const eim_Image& imageA, double timeA) {
  State& state = *stateE;
  if (!state.detector) {
    throw ert_Error("%s:\nno detector pointer set",
                    "float vtr_StdTrack::process( const eim_Image& imageA, double timeA )");
  }
  // The flow's result scales the confidence of the last measurement, not that of the last image,
  // so losses do not pile up: with a base of 0.8, results of 0.5 and then 0.9 give 0.4 and then
  // 0.72.
  if (state.confidence > 0) state.confidence = flowE->process(imageA, state.graph) * state.baseConfidence;
  // A lost object is looked for in every image, whatever the interval.
  if (!(state.confidence > 0) || timeA - state.revisionTime > revisionIntervalE.at(qualityE)) revise(imageA, timeA);
  if (filterE) filterE->smooth(state.confidence, timeA, graphSimThrE.at(smoothnessE), state.graph);
  return state.confidence;
}

void vtr_StdTrack::revise(const eim_Image& imageA, double timeA) {
  State& state = *stateE;
  // Noted before the confidence is overwritten below.
  const bool isFlowLost = !(state.confidence > 0);
  egp_SpatialGraph revised;
  state.baseConfidence = state.confidence = revisorE->process(imageA, state.graph, revised);
  state.revisionTime = timeA;
  // The old landmarks stay, and the next revision starts from them again.
  if (!(state.confidence > 0)) return;
  const bool isMoved = egp_graphSim(revised, state.graph) < graphSimThrE.at(smoothnessE);
  if (isMoved) state.graph = revised;
  // A flow that no longer knows the face would lose it in each image.
  if (isMoved || isFlowLost) flowE->init(imageA, state.graph);
}

void vtr_StdTrack::inject(const eim_Image& imageA, const egp_SpatialGraph& graphA, float confidenceA, double timeA) {
  // Here the confidence and the revision time stay as well. A lost track takes over whatever was
  // detected.
  if (confidence() > 0 && egp_graphSim(graphA, graph()) >= graphSimThrE.at(smoothnessE)) return;
  restart(imageA, graphA, confidenceA, timeA);
}

void vtr_StdTrack::attachSharedData(ebs_Object& dataA) {
  if (revisorE) revisorE->attachSharedData(dataA);
  if (flowE) flowE->attachSharedData(dataA);
}

void vtr_StdTrack::detachSharedData(ebs_Object& dataA) {
  if (revisorE) revisorE->detachSharedData(dataA);
  if (flowE) flowE->detachSharedData(dataA);
}
