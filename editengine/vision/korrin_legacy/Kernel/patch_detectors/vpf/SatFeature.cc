#include "patch_detectors/vpf/SatFeature.h"

#include "patch_detectors/vpf/SatDetector.h"

namespace {

// Models may name a detector in place of its landmarks.
void readGraph(const ebs_ObjectRef& refA, ebs_RefTo<egp_SpatialGraph>& graphA) {
  if (const auto* const detector = dynamic_cast<const vpf_SatDetector*>(refA.ptr())) {
    graphA = detector->refGraph();
  } else if (!refA || dynamic_cast<const egp_SpatialGraph*>(refA.ptr())) {
    graphA.share(refA);
  } else {
    throw ert_Error("%s:\nreading feature object (%s)",
                    "void vpf_SatFeature_readGraph( esm_InStream& inA, ebs_ObjectRef& refA )", refA->classId().name());
  }
}

}  // namespace

void vpf_SatFeature::fields(ebs_Fields& fieldsA) {
  ebs_Object::fields(fieldsA);
  fieldsA.version(101, staticClassId());
  fieldsA("pre scan stride =   ", preScanStrideE);
  fieldsA("pre scan activity = ", preScanActivityE);
  ebs_ObjectRef graph;
  if (fieldsA.writing()) graph.share(graphE.ref());
  fieldsA("graph ref =         ", graph);
  preFeatureE.field(fieldsA, "pre feature ref =   ", "vpf_SatFeature");
  mainFeatureE.field(fieldsA, "main feature ref =  ", "vpf_SatFeature");
  fieldsA("roll estimator ref = ", rollEstimatorE, 101);
  if (!fieldsA.reading()) return;
  rollTableE.reset();
  readGraph(graph, graphE);
  checkPreScan(fieldsA);
  if (mainFeatureE.size() > 0 && preFeatureE.size() > 0 && preFeatureE.size() != mainFeatureE.size()) {
    fieldsA.error("%i pre features for %i main features", preFeatureE.size(), mainFeatureE.size());
  }
  if (mainFeatureE.size() > 0 && rollEstimatorE && !rollEstimatorE->fits(patchWidth(), patchHeight())) {
    fieldsA.error("roll estimator of another patch size");
  }
}

const egp_SpatialGraph& vpf_SatFeature::graph() const {
  if (!graphE) {
    throw ert_Error("%s:\nno graph available", "const egp_SpatialGraph& vpf_SatFeature::graph() const");
  }
  return *graphE;
}

int32 vpf_SatFeature::rollFeatures() const {
  if (mainFeatureE.size() == 0) {
    throw ert_Error("%s:\nno main feature attached", "int32 vpf_SatFeature::rollFeatures() const");
  }
  return handlesRoll() ? mainFeatureE.size() : 0;
}

const std::vector<vpf_SatFeature::Roll>& vpf_SatFeature::rolls(const vpf_Search& searchA) const {
  if (rollFeatures() == 0 && (searchA.rollMinE != 0 || searchA.rollRangeE != 0)) {
    throw ert_Error("%s:\nSatFeature is not configured for roll handling", "void vpf_SatFeature::init() const");
  }
  return rollTableE->entries(*this, mainFeatureE.size(), searchA, [this](const vpf_RollStep& step) {
    Roll roll{{}, vpf_rotated(mainFeatureE[step.variantE], step.quarterTurnsE), step.rollE};
    if (preFeatureE.size() > 0) roll.pre = vpf_rotated(preFeatureE[step.variantE], step.quarterTurnsE);
    return roll;
  });
}

void vpf_SatFeature::scan(vpf_SatScanner& scannerA, const vpf_Search& searchA, vpf_Hits& hitsA) const {
  hitsA.infosE.size(0);
  for (const Roll& roll : rolls(searchA)) {
    const vpf_Feature& main = *roll.main;
    forPositions(scannerA, roll.pre.ptr(), searchA.minVarE, [&] {
      hitsA.add(scannerA, scannerA.activity(main, searchA.minVarE), {0, 0, roll.roll});
    });
  }
  hitsA.infosE.suppressOverlaps(searchA.overlapThrE, patchWidth(), patchHeight());
  if (rollEstimatorE && handlesRoll()) vpf_refineRolls(*rollEstimatorE, rollFeatures(), scannerA, hitsA.infosE);
}

void vpf_SatFeature::compactFeatures() {
  preFeatureE.compact();
  mainFeatureE.compact();
  rollTableE.reset();
}

void vpf_SatFeature::mirrorX() {
  if (mainFeatureE.size() == 0) throw ert_Error("vpf_SatFeature::mirrorX(): no main feature");
  preFeatureE.mirrorRolls();
  mainFeatureE.mirrorRolls();
  if (graphE) vpf_mirrorGraph(*graphE, patchWidth());
  rollTableE.reset();
}

void vpf_PyramidSatFeature::fields(ebs_Fields& fieldsA) {
  ebs_Object::fields(fieldsA);
  fieldsA.version(102, staticClassId());
  fieldsA("pre scan stride =   ", preScanStrideE);
  fieldsA("pre scan activity = ", preScanActivityE);
  preFeatureE.field(fieldsA, "pre feature ref =   ", "vpf_PyramidSatFeature");
  mainFeatureE.field(fieldsA, "main feature ref =  ", "vpf_PyramidSatFeature");
  fieldsA("main pose list =    ", mainPosesE);
  fieldsA("main graph list =   ", mainGraphsE);
  fieldsA("main weight arr =   ", mainWeightsE, 102);
  if (!fieldsA.reading()) return;
  graphIdsE.clear();
  checkPreScan(fieldsA);
  check();
}

void vpf_PyramidSatFeature::check() {
  constexpr char kSignature[] = "void vpf_PyramidSatFeature::init() const";
  const int32 size = mainFeatureE.size();
  if (preFeatureE.isCollection()) throw ert_Error("%s:\n there can only be one pre feature in \n", kSignature);
  for (int32 i = 0; i < mainGraphsE.size(); ++i) mainGraphsE[i].object<egp_SpatialGraph>();
  if (size == 0) return;
  if (mainPosesE.size() != size || mainGraphsE.size() != size) {
    throw ert_Error("%s:\n mismatch in main feature size with pose and/or graph \n", kSignature);
  }
  if (mainWeightsE.size() != size) {
    mainWeightsE.size(size);
    mainWeightsE.fill(1);
  }
}

void vpf_PyramidSatFeature::scan(vpf_SatScanner& scannerA, const vpf_Search& searchA, vpf_Hits& hitsA) const {
  if (mainFeatureE.size() == 0) {
    throw ert_Error("%s:\n no main feature attached\n", "void vpf_PyramidSatFeature::init() const");
  }
  hitsA.infosE.size(0);
  const vpf_Feature* const pre = preFeatureE.size() > 0 ? preFeatureE[0].ptr() : nullptr;
  forPositions(scannerA, pre, searchA.minVarE, [&] {
    for (int32 i = 0; i < mainFeatureE.size(); ++i) {
      const float activity = mainWeightsE[i] * scannerA.activity(*mainFeatureE[i], searchA.minVarE);
      hitsA.add(scannerA, activity, {mainPosesE[i].x, mainPosesE[i].y, rollE}, graphIdsE.size() > 0 ? graphIdsE[i] : i);
    }
  });
}

void vpf_PyramidSatFeature::compactFeatures() {
  preFeatureE.compact();
  mainFeatureE.compact();
}

void vpf_PyramidSatFeature::change(void (vpf_Feature::*changeA)(), float angleA) {
  for (vpf_FeatureRef* const features : {&preFeatureE, &mainFeatureE}) {
    for (int32 i = 0; i < features->size(); ++i) (*(*features)[i].*changeA)();
  }
  for (ets_Float3DVec& pose : mainPosesE) pose.z += angleA;
}

void vpf_PyramidSatFeature::mirrorX() {
  change(&vpf_Feature::mirrorX, 0);
  for (ets_Float3DVec& pose : mainPosesE) pose = {pose.x, 0 - pose.y, 0 - pose.z};
  for (int32 i = 0; i < mainGraphsE.size(); ++i) {
    vpf_mirrorGraph(mainGraphsE[i].object<egp_SpatialGraph>(), patchWidth());
  }
}

void vpf_PyramidSatFeature::setGraphId(ebs_ObjectList& graphListA) {
  graphIdsE.clear();
  for (int32 i = 0; i < mainGraphsE.size(); ++i) {
    graphIdsE.append(graphListA.size());
    graphListA.append(*mainGraphsE[i]);
  }
}
