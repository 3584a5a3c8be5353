#include "tracking/vtr/MultiTracker.h"

#include "foundation/ebs/Limits.h"
#include "mathematics/egp/Alignment.h"

namespace {

// The landmarks of a detection, without an id.
vde_TrackInfo trackInfo(const vde_Detector& detectorA, const vde_DetInfo& infoA, const eim_Image& imageA) {
  vde_TrackInfo info;
  info.idE = -1;
  detectorA.graph(infoA, imageA, info.graphE, &info.confE);
  return info;
}

}  // namespace

void vtr_MultiTracker::fields(ebs_Fields& fieldsA) {
  ebs_Object::fields(fieldsA);
  fieldsA.version(100, staticClassId());
  fieldsA("detector =                    ", detectorE);
  fieldsA("track =                       ", trackE);
  fieldsA("match graph sim thr =         ", matchGraphSimThrE);
  fieldsA("identity graph sim thr =      ", identityGraphSimThrE);
  fieldsA("detection interval =          ", detectionIntervalE);
  fieldsA.optional("region =                      ", regionE);
  fieldsA("blind region =                ", blindRegionE);
  searchFields(fieldsA, 30);
  if (fieldsA.writing()) return;
  stateE.reset();  // the tracks know the former detector
  if (!trackE) return;
  trackE->quality(qualityE);
  trackE->smoothness(smoothnessE);
}

void vtr_MultiTracker::init() const {
  if (detectorE) detectorE->init();
  if (trackE) trackE->init();
}

void vtr_MultiTracker::restart() const {
  vtr_ScanTracker::restart();
  stateE.reset();
}

bool vtr_MultiTracker::setSmoothness(float smoothnessA) {
  checkPart(smoothnessA, "smoothness", "setSmoothness");
  smoothnessE = smoothnessA;
  if (trackE) trackE->smoothness(smoothnessA);
  return false;
}

bool vtr_MultiTracker::setQuality(float qualityA) {
  checkPart(qualityA, "quality", "setQuality");
  qualityE = qualityA;
  if (trackE) trackE->quality(qualityA);
  return true;
}

void vtr_MultiTracker::attachSharedData(ebs_Object& dataA) {
  if (detectorE) detectorE.object<vde_Detector>().setSharedData(dataA);
  if (trackE) trackE->attachSharedData(dataA);
  sharedDataE = &dataA;
}

void vtr_MultiTracker::detachSharedData(ebs_Object& dataA) {
  if (detectorE) detectorE.object<vde_Detector>().detachSharedData(dataA);
  if (trackE) trackE->detachSharedData(dataA);
  for (const Track& track : stateE->tracks) track->detachSharedData(dataA);
  if (*sharedDataE == &dataA) sharedDataE.reset();
}

int32 vtr_MultiTracker::process(const eim_Image& imageA, double timeStampA, vde_TrackInfoArr& infoArrA) const {
  const vde_Detector* const detector = this->detector();
  if (!detector) return 0;
  const double now = advance(timeStampA);
  const std::vector<Track>& tracks = stateE->tracks;
  const bool isDetectionDue = tracks.empty() || this->isDetectionDue();
  vde_DetInfoArr infos;
  if (!follow(imageA, now) || isDetectionDue) infos = detect(imageA, now);
  mergeDuplicates();

  infoArrA.clear();
  for (const Track& track : tracks) infoArrA.append(track->trackInfo());
  if (tracks.empty()) {
    for (const vde_DetInfo& info : infos) infoArrA.append(trackInfo(*detector, info, imageA));
  }
  return infoArrA.size();
}

bool vtr_MultiTracker::follow(const eim_Image& imageA, double timeA) const {
  bool areAllHeld = true;
  for (const Track& track : stateE->tracks) {
    if (!(track->process(imageA, timeA) > 0)) areAllHeld = false;
  }
  return areAllHeld;
}

vde_DetInfoArr vtr_MultiTracker::detect(const eim_Image& imageA, double timeA) const {
  vde_Detector& detector = *this->detector();
  prepareDetection(detector);
  const bool isBlinded = blind(detector);
  vde_DetInfoArr infos;
  detector.process(imageA, regionE, infos);
  detector.clearExclusions();

  // All objects are compared with each other: with a detector that sees more, that would last minutes.
  const auto check = [](size_t countA, size_t mostA, const char* thingsA) {
    if (countA > mostA) throw ert_Error("vtr_MultiTracker: there are too many %s to follow", thingsA);
  };
  check(std::max<size_t>(stateE->tracks.size(), infos.size()), ebs_MAX_OBJECTS, "objects");
  size_t landmarks = 0;
  std::vector<vde_TrackInfo> detected;
  for (const vde_DetInfo& info : infos) {
    if (info.actE < 0) continue;
    detected.push_back(trackInfo(detector, info, imageA));
    check(landmarks += detected.back().graphE.nodeCount(), 100 * ebs_MAX_OBJECTS, "landmarks");
    if (detected.back().graphE.nodeCount() == 0) detected.pop_back();
  }
  match(imageA, timeA, detected);
  std::erase_if(stateE->tracks, [isBlinded](const Track& track) {
    return !track.isConfirmed && !(isBlinded && track->confidence() > 0);
  });
  for (const vde_TrackInfo& info : detected) begin(imageA, timeA, info);
  return infos;
}

bool vtr_MultiTracker::blind(vde_Detector& detectorA) const {
  if (!blindRegionE || !detectorA.clearExclusions()) return false;
  for (const Track& track : stateE->tracks) {
    if (track->confidence() > 0) detectorA.addExclusion(ets_IntRect(blindRegionE->box(track->graph())));
  }
  return true;
}

void vtr_MultiTracker::match(const eim_Image& imageA, double timeA, std::vector<vde_TrackInfo>& detectedA) const {
  std::vector<Track>& tracks = stateE->tracks;
  for (Track& track : tracks) track.isConfirmed = false;
  std::vector<std::vector<float>> sims;  // for each detection, with each track
  for (const vde_TrackInfo& info : detectedA) {
    std::vector<float>& row = sims.emplace_back();
    for (const Track& track : tracks) row.push_back(egp_graphSim(info.graphE, track->graph()));
  }
  while (true) {
    size_t bestDetection = 0, bestTrack = 0;
    float best = 0;
    for (size_t i = 0; i < sims.size(); ++i) {
      for (size_t j = 0; j < tracks.size(); ++j) {
        if (tracks[j].isConfirmed || !(sims[i][j] > best)) continue;
        best = sims[i][j];
        bestDetection = i;
        bestTrack = j;
      }
    }
    if (!(best > 0 && best >= matchGraphSimThrE)) return;
    const vde_TrackInfo& info = detectedA[bestDetection];
    tracks[bestTrack]->inject(imageA, info.graphE, info.confE, timeA);
    tracks[bestTrack].isConfirmed = true;
    detectedA.erase(detectedA.begin() + bestDetection);
    sims.erase(sims.begin() + bestDetection);
  }
}

void vtr_MultiTracker::begin(const eim_Image& imageA, double timeA, const vde_TrackInfo& detectedA) const {
  State& state = *stateE;
  const Track track{trackE->clone()};
  track->init(detector(), imageA, detectedA.graphE, detectedA.confE, timeA, state.nextId);
  if (*sharedDataE) track->attachSharedData(**sharedDataE);
  state.nextId = state.nextId == INT32_MAX ? 0 : state.nextId + 1;
  state.tracks.push_back(track);
}

void vtr_MultiTracker::mergeDuplicates() const {
  std::vector<Track>& tracks = stateE->tracks;
  for (size_t i = 0; i < tracks.size(); ++i) {
    const egp_SpatialGraph& graph = tracks[i]->graph();
    const auto isDuplicate = [&](const Track& track) {
      return track->graph().nodeCount() == graph.nodeCount() &&
             vtr_plainSim(graph, track->graph()) > identityGraphSimThrE;
    };
    tracks.erase(std::remove_if(tracks.begin() + i + 1, tracks.end(), isDuplicate), tracks.end());
  }
}
