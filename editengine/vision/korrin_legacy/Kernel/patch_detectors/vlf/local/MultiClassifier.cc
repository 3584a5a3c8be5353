#include "patch_detectors/vlf/local/MultiClassifier.h"

#include <cmath>

#include "foundation/ebs/ObjectCollection.h"
#include "mathematics/ets/Maps.h"

namespace {

constexpr char kProcess[] = "float vlf_MultiClassifier::process( .... ) const";

}  // namespace

void vlf_MultiClassifier::fields(ebs_Fields& fieldsA) {
  ebs_Object::fields(fieldsA);
  fieldsA.version(100, staticClassId());
  fieldsA("patch size =    ", votingE.patchSizeE);
  fieldsA("border =        ", votingE.borderE);
  fieldsA("patch trafo =   ", votingE.trafoE);
  fieldsA("stage base =    ", votingE.stageBaseE);
  fieldsA("feature arr =   ", featureArrE);
  fieldsA("vector map =    ", vectorMapE);
  fieldsA("conf factor =   ", confFactorE);
  fieldsA("conf offset =   ", confOffsetE);
  fieldsA("tag list = ", tagListE);
  fieldsA("class val map = ", classValMapE);
  fieldsA("conf map =      ", confMapE);
}

// What the cascades say.
ets_FloatVec vlf_MultiClassifier::votes(const eim_Image& imageA, const egp_SpatialGraph& graphA) const {
  vlf_Picture patch = votingE.patch(imageA, graphA, kProcess);
  const auto& features =
      vlf_required<ebs_ObjectCollection>(featureArrE, kProcess, "positive feature missing", "invalid feature array");
  if (features.size() == 0) throw ert_Error("%s:\nno features available", kProcess);
  ets_FloatVec votes(features.size());
  for (int32 i = 0; i < votes.size(); ++i) {
    const auto* const feature = dynamic_cast<const vlf_Feature*>(&features.object(i));
    if (!feature) throw ert_Error("%s:\ninvalid feature", kProcess);
    votes[i] = votingE.vote(*feature, patch, kProcess);
  }
  return votes;
}

float vlf_MultiClassifier::process(const eim_Image& imageA, const egp_SpatialGraph& graphA, ebs_FloatArr& scoresA,
                                   int32* classIdxPtrA, float* classValPtrA) const {
  ets_FloatVec scores = votes(imageA, graphA);
  if (vectorMapE) scores = vectorMapE.object<ets_VectorMap>().map(scores);
  if (scores.size() != numberOfClasses() || scores.size() == 0) {
    throw ert_Error("%s:\nnumber of tags mismatch", kProcess);
  }
  for (float& score : scores) score = std::tanh(0.5 * (confOffsetE + score * confFactorE));
  scoresA = scores;
  if (classIdxPtrA) *classIdxPtrA = scores.maxIndex();
  if (!classValPtrA) return scores.max();
  if (classValMapE) *classValPtrA = classValMapE.object<ets_ScalarMap>().map(scores);
  return confMapE ? confMapE.object<ets_ScalarMap>().map(scores) : scores.max();
}
