#include "patch_detectors/vpf/PoseFeature.h"

void vpf_PoseFeature::fields(ebs_Fields& fieldsA) {
  ebs_Object::fields(fieldsA);
  fieldsA.version(102, staticClassId());
  fieldsA("pyramid feature list = ", featuresE);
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

void vpf_PoseFeature::check(ebs_Fields& fieldsA) const {
  for (int32 i = 0; i < featuresE.size(); ++i) {
    const auto* const feature = dynamic_cast<const vpf_PyramidSatFeature*>(featuresE[i].ptr());
    if (!feature) {
      throw ert_Error("%s\n:only vpf_PyramidSatFeature is supported\n", "void vpf_PoseFeature::init() const");
    }
    if (feature->patchWidth() != patchWidth() || feature->patchHeight() != patchHeight()) {
      fieldsA.error("features of different patch sizes");
    }
  }
  if (featuresE.size() > 0 && rollEstimatorE && !rollEstimatorE->fits(patchWidth(), patchHeight())) {
    fieldsA.error("roll estimator of another patch size");
  }
}

const vpf_PyramidSatFeature& vpf_PoseFeature::variant(int32 indexA, const char* signatureA) const {
  if (featuresE.size() == 0) throw ert_Error("%s\n:empty pyramidFeatureList\n", signatureA);
  return featuresE[indexA].object<vpf_PyramidSatFeature>();
}

void vpf_PoseFeature::scan(vpf_SatScanner& scannerA, const vpf_Search& searchA, vpf_Hits& hitsA) const {
  variant(0, "void vpf_PoseFeature::init() const");
  const auto turned = [this](const vpf_RollStep& step) {
    ebs_RefTo<vpf_PyramidSatFeature> feature;
    const ebs_ObjectRef& variant = featuresE[step.variantE];
    feature.share(step.quarterTurnsE == 0 ? ebs_ObjectPtr(variant) : variant->clone());
    feature->rotate(step.quarterTurnsE, step.rollE);
    return feature;
  };
  vde_DetInfoArr infos;
  for (const ebs_RefTo<vpf_PyramidSatFeature>& feature : rollTableE->entries(featuresE.size(), searchA, turned)) {
    feature->scan(scannerA, searchA, hitsA);
    infos.append(hitsA.infosE);
  }
  infos.suppressOverlapsSamePose(searchA.overlapThrE, patchWidth(), patchHeight());
  if (rollEstimatorE) vpf_refineRolls(*rollEstimatorE, featuresE.size(), scannerA, infos);
  hitsA.infosE.swap(infos);
}

void vpf_PoseFeature::compactFeatures() {
  variant(0, "int32 vpf_PoseFeature::compactFeatures() const");
  for (int32 i = 0; i < featuresE.size(); ++i) variant(i).compactFeatures();
  rollTableE.reset();
}

void vpf_PoseFeature::setGraphId(ebs_ObjectList& graphListA) {
  variant(0, "void vpf_PoseFeature::setGraphId( ebs_ObjectList &graphListA ) const");
  for (int32 i = 0; i < featuresE.size(); ++i) variant(i).setGraphId(graphListA);
  rollTableE.reset();
}

void vpf_PoseFeature::mirrorX() {
  const int32 size = featuresE.size();
  for (int32 i = 0; i < size; ++i) {
    variant(i).mirrorX();
    // As vpf_FeatureRef::mirrorRolls does.
    if (i > 0) variant(i).rotate(1, 0);
  }
  for (int32 i = 1; i < size - i; ++i) std::swap(featuresE[i], featuresE[size - i]);
  if (refId2E == 45 && (refId1E == 0 || refId1E == 1)) refId1E = 1 - refId1E;
  vpf_mirrorGraph(refGraphE, patchWidth());
  mirrorXFlagE = false;
  rollTableE.reset();
}
