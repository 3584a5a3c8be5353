#include "patch_detectors/vlf/local/BinClassifier.h"

#include "foundation/ebs/ObjectCollection.h"
#include "patch_detectors/vcl/Switch.h"

namespace {

constexpr char kProcess[] =
    "float vlf_BinClassifier::process( eim_Image& imageA, const egp_SpatialGraph& graphA ) const";
constexpr char kSymProcess[] =
    "float vlf_BinSymClassifier::process( eim_Image& imageA, const egp_SpatialGraph& graphA ) const";

float calibrated(float scoreA, const ebs_ObjectRef& operatorA) {
  return operatorA ? operatorA.object<ets_ScalarOperator>().map(scoreA) : scoreA;
}

}  // namespace

void vlf_BinClassifier::fields(ebs_Fields& fieldsA) {
  ebs_Object::fields(fieldsA);
  fieldsA.version(102, staticClassId());
  fieldsA("tag =            ", tagE);
  fieldsA("patch size =     ", votingE.patchSizeE);
  fieldsA("border =         ", votingE.borderE);
  fieldsA.optional("feature switch = ", switchE, 102);
  votingE.trafoField(fieldsA, "patch trafo =    ");
  fieldsA("feature =        ", featureE);
  fieldsA("stage base =     ", votingE.stageBaseE);
  vlf_PatchVoting::operatorField(fieldsA, "conf operator =  ", confOperatorE, -1);
}

const vlf_Feature& vlf_BinClassifier::feature(const eim_Image& imageA, const egp_SpatialGraph& graphA) const {
  constexpr char kMissing[] = "feature missing", kInvalid[] = "invalid feature";
  if (!switchE) return vlf_required<vlf_Feature>(featureE, kProcess, kMissing, kInvalid);
  if (!featureE) throw ert_Error("%s:\n%s", kProcess, kMissing);
  const auto* const selector = dynamic_cast<const vcl_Switch*>(switchE.ptr());
  if (!selector) throw ert_Error("%s:\ninvalid switch %s", kProcess, switchE->classId().name());
  const auto& features = vlf_required<ebs_ObjectCollection>(
      featureE, kProcess, kMissing, "invalid feature (ebs_ObjectCollection required when switchE is defined)");
  const int32 index = selector->process(imageA, graphA);
  if (index < 0 || index >= features.size()) throw ert_Error("%s:\nindex %i out of range", kProcess, index);
  const auto* const feature = dynamic_cast<const vlf_Feature*>(&features.object(index));
  if (!feature) throw ert_Error("%s:\n%s", kProcess, kInvalid);
  return *feature;
}

float vlf_BinClassifier::process(const eim_Image& imageA, const egp_SpatialGraph& graphA) const {
  vlf_Picture patch = votingE.patch(imageA, graphA, kProcess);
  return calibrated(votingE.vote(feature(imageA, graphA), patch, kProcess), confOperatorE);
}

void vlf_BinSymClassifier::fields(ebs_Fields& fieldsA) {
  ebs_Object::fields(fieldsA);
  fieldsA.version(101, staticClassId());
  fieldsA("tag = ", tagE);
  fieldsA("patch size =    ", votingE.patchSizeE);
  fieldsA("border =        ", votingE.borderE);
  votingE.trafoField(fieldsA, "patch trafo =   ");
  fieldsA("pos feature =   ", posFeatureE);
  fieldsA("neg feature =   ", negFeatureE);
  fieldsA("stage base =    ", votingE.stageBaseE);
  vlf_PatchVoting::operatorField(fieldsA, "conf operator = ", confOperatorE, 0);
}

float vlf_BinSymClassifier::process(const eim_Image& imageA, const egp_SpatialGraph& graphA) const {
  vlf_Picture patch = votingE.patch(imageA, graphA, kSymProcess);
  const auto& positive =
      vlf_required<vlf_Feature>(posFeatureE, kSymProcess, "positive feature missing", "invalid positive feature");
  const auto& negative =
      vlf_required<vlf_Feature>(negFeatureE, kSymProcess, "negative feature missing", "invalid negative feature");
  if (positive.activeStages() != negative.activeStages()) {
    throw ert_Error("%s:\nactive stages mismatch", kSymProcess);
  }
  const float score = votingE.vote(positive, patch, kSymProcess) - votingE.vote(negative, patch, kSymProcess);
  return calibrated(score, confOperatorE);
}
