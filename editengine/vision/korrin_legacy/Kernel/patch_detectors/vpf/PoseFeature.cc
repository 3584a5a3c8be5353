#include "patch_detectors/vpf/PoseFeature.h"

void vpf_PoseFeature::fields(ebs_Fields& fieldsA) {
  ebs_Object::fields(fieldsA);
  fieldsA.version(102, staticClassId());
  featureList(fieldsA);
  fieldsA("roll estimator ref = ", rollEstimatorE);
  fieldsA("ref id 1 = ", refId1E);
  fieldsA("ref id 2 = ", refId2E);
  fieldsA("ref graph = ", refGraphE);
  fieldsA("hit limit = ", hitLimitE);
  fieldsA("mirror X flag = ", mirrorXFlagE, 102);
  fieldsA("ref distance scale factor = ", refDistanceScaleFactorE, 102);
  if (!fieldsA.reading()) return;
  rollTableE.reset();
  check(fieldsA);
}

void vpf_PoseFeature::featureList(ebs_Fields& fieldsA) {
  ebs_ObjectList list;
  for (const auto& feature : featuresE) list.append().share(feature.ref());
  fieldsA("pyramid feature list = ", list);
  if (!fieldsA.reading()) return;
  featuresE.clear();
  for (int32 i = 0; i < list.size(); ++i) {
    if (!dynamic_cast<const vpf_PyramidSatFeature*>(list[i].ptr())) {
      throw ert_Error("%s\n:only vpf_PyramidSatFeature is supported\n", "void vpf_PoseFeature::init() const");
    }
    featuresE.emplace_back().share(list[i]);
  }
}

void vpf_PoseFeature::check(ebs_Fields& fieldsA) const {
  for (const auto& feature : featuresE) {
    if (feature->patchWidth() != patchWidth() || feature->patchHeight() != patchHeight()) {
      fieldsA.error("features of different patch sizes");
    }
  }
  if (!featuresE.empty() && rollEstimatorE && !rollEstimatorE->fits(patchWidth(), patchHeight())) {
    fieldsA.error("roll estimator of another patch size");
  }
}

const vpf_PyramidSatFeature& vpf_PoseFeature::first(const char* signatureA) const {
  if (featuresE.empty()) throw ert_Error("%s\n:empty pyramidFeatureList\n", signatureA);
  return *featuresE[0];
}

void vpf_PoseFeature::scan(vpf_SatScanner& scannerA, const vpf_Search& searchA, vpf_Hits& hitsA) const {
  first("void vpf_PoseFeature::init() const");
  const auto turned = [this](const vpf_RollStep& step) {
    ebs_RefTo<vpf_PyramidSatFeature> feature = vpf_rotated(featuresE[step.variantE], step.quarterTurnsE);
    feature->rollE = step.rollE;
    return feature;
  };
  vde_DetInfoArr infos;
  for (const ebs_RefTo<vpf_PyramidSatFeature>& feature :
       rollTableE->entries(*this, featuresE.size(), searchA, turned)) {
    feature->scan(scannerA, searchA, hitsA);
    infos.append(hitsA.infosE);
  }
  infos.suppressOverlapsSamePose(searchA.overlapThrE, patchWidth(), patchHeight());
  if (rollEstimatorE) vpf_refineRolls(*rollEstimatorE, featuresE.size(), scannerA, infos);
  hitsA.infosE.swap(infos);
}

void vpf_PoseFeature::compactFeatures() {
  first("int32 vpf_PoseFeature::compactFeatures() const");
  for (auto& feature : featuresE) feature->compactFeatures();
  rollTableE.reset();
}

void vpf_PoseFeature::setGraphId(ebs_ObjectList& graphListA) {
  first("void vpf_PoseFeature::setGraphId( ebs_ObjectList &graphListA ) const");
  for (auto& feature : featuresE) feature->setGraphId(graphListA);
  rollTableE.reset();
}

void vpf_PoseFeature::mirrorX() {
  vpf_mirrorRolls(featuresE);
  if (refId2E == 45 && (refId1E == 0 || refId1E == 1)) refId1E = 1 - refId1E;
  vpf_mirrorGraph(refGraphE, patchWidth());
  mirrorXFlagE = false;
  rollTableE.reset();
}
