/*
 * Filters patch positions through a chain of features, scale by scale. Hits enter by scan() or
 * add(), confirm() thins them out stage by stage, and finishScale() turns the rest into detections
 * in image coordinates. That conversion uses the scanner's present scale, so finishScale() must
 * run before the scanner moves on. Beside the hits, bestE follows the strongest answer of the
 * latest stage, for the case that nothing is accepted.
 */
#include "network_detectors/vbf/Search.h"

namespace {

const ebs_ObjectCollection* collection(const ebs_ObjectRef& refA) {
  return dynamic_cast<const ebs_ObjectCollection*>(refA.ptr());
}

// The object itself or, when it is a collection, one of its members.
template <class Type>
const Type* part(const ebs_ObjectRef& refA, int32 indexA, const char* signatureA) {
  const ebs_Object* const object = collection(refA) ? &collection(refA)->object(indexA) : refA.ptr();
  if (const Type* const typed = dynamic_cast<const Type*>(object)) return typed;
  ebs_refuseCast(object, Type::staticClassId(), signatureA);
}

}  // namespace

std::vector<vbf_Stage> vbf_stages(const ebs_ObjectRef& featureA, const ebs_ObjectRef& bitParamA,
                                  const char* signatureA) {
  const int32 count = collection(featureA) ? collection(featureA)->size() : bool(featureA);
  if (count == 0) throw ert_Error("%s:\nfeature missing", signatureA);
  // A single bit parameter serves all features of a collection, since part() then returns it for
  // each index. A collection of them may be longer than needed, but not shorter.
  if (collection(bitParamA) ? collection(bitParamA)->size() < count : !bitParamA) {
    throw ert_Error("%s:\nbit parameter missing", signatureA);
  }
  std::vector<vbf_Stage> stages;
  for (int32 i = 0; i < count; ++i) {
    stages.push_back({part<vbf_Feature>(featureA, i, signatureA), part<vbf_BitParam>(bitParamA, i, signatureA)});
  }
  return stages;
}

const vbf_Feature& vbf_Search::begin(int32 stageA) {
  scannerE.setBitParam(*stagesE[stageA].bitParamE);
  bestE = {};
  bestStageE = stageA;
  return *stagesE[stageA].featureE;
}

void vbf_Search::scan(int32 strideA, int32 levelA) {
  const vbf_Feature& feature = begin(0);
  const bool isCoarse = strideA > 1;
  const ets_IntRect positions = scannerE.positions();
  scannerE.count(positions.area());
  scannerE.scan(positions, isCoarse ? strideA : 1, [&](const ets_Int2DVec& position, const uint32* patch) {
    const Hit hit{position, isCoarse ? feature.activity(patch, levelA) : feature.activity(patch)};
    tell(hit);
    if (hit.activity > 0) hitsE.push_back(hit);
  });
  if (isCoarse && !hitsE.empty()) refine(strideA);
}

void vbf_Search::refine(int32 strideA) {
  // Beginning the stage again clears bestE, so that activities from the shortened run on the grid
  // do not compete with those of the whole stage.
  const vbf_Feature& feature = begin(0);
  const int32 size = strideA | 1;
  for (Hit& hit : hitsE) {
    const ets_Int2DVec corner = hit.position - ets_Int2DVec(size / 2, size / 2);
    const ets_Int2DVec end = hit.position + ets_Int2DVec(size - 1, size - 1);
    // The window is computed before this, as the reset also wipes the position. A hit that finds
    // nothing better than the reset value is dropped at the end. Two neighbours may settle on the
    // same position, and both stay.
    hit = {};
    scannerE.scan(ets_IntRect(corner, end), 1, [&](const ets_Int2DVec& position, const uint32* patch) {
      const float activity = feature.activity(patch);
      if (activity > hit.activity) hit = {position, activity};
    });
    tell(hit);
  }
  dropRefused();
}

void vbf_Search::confirm(int32 firstStageA) {
  for (int32 stage = firstStageA; stage < int32(stagesE.size()) && !hitsE.empty(); ++stage) {
    const vbf_Feature& feature = begin(stage);
    const auto activity = [&](const ets_Int2DVec& position) {
      const uint32* const patch = scannerE.patch(position);
      // A position whose patch would leave the bit image counts as refused.
      return patch ? feature.activity(patch) : -1;
    };
    // Stage 0 replaces the activity, as there is none before it to average with. Later ones halve:
    // 0.4, then 0.8 gives 0.6, then 0.2 gives 0.4.
    judge(activity, stage == 0);
  }
}

void vbf_Search::dropRefused() {
  std::erase_if(hitsE, [](const Hit& hit) { return !(hit.activity > 0); });
}

void vbf_Search::finishScale(float overlapThrA, bool countStagesA) {
  if (hitsE.empty()) {
    const int32 stages = static_cast<int32>(stagesE.size());
    // With 3 stages, a best of -0.2 in the first gives (-0.2 + 0 + 1 - 3) / 3, about -0.73, and in
    // the second -0.4. So getting further outweighs a slightly better answer earlier.
    const float score = countStagesA ? (bestE.activity + bestStageE + 1 - stages) / stages : bestE.activity;
    if (score > closestE.actE) closestE = {scannerE.toUls(bestE.position), score};
  } else {
    hitCountE += hitsE.size();
    if (hitCountE > vde_MAX_HITS) throw ert_Error("vbf_Search: the model takes too many places for objects");
    vde_DetInfoArr found;
    for (const Hit& hit : hitsE) found.append(vde_DetInfo(scannerE.toUls(hit.position), hit.activity));
    // First among themselves: otherwise a weak one could outlive the strong one beside it.
    found.suppressOverlaps(overlapThrA, scannerE.patchWidthE, scannerE.patchHeightE);
    detectionsE.append(found);
    // This second pass sets the new detections against those of the earlier scales.
    detectionsE.suppressOverlaps(overlapThrA, scannerE.patchWidthE, scannerE.patchHeightE);
  }
  hitsE.clear();
  bestE = {};
}

vde_DetInfoArr vbf_Search::detections() const {
  return detectionsE.size() > 0 ? detectionsE : vde_DetInfoArr{closestE};
}
