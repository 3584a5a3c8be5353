#include "recognition/vmm/WgtModel.h"

#include <numeric>

#include "foundation/ebs/BoxedValues.h"

namespace {

constexpr char kCompare[] = "float vmm_WgtModelManager::compare( const evc_Cue& cueA, const vcv_Model& modelA ) const";
constexpr char kCompareModels[] =
    "float vmm_WgtModelManager::compare( const vcv_Model& model1A, const vcv_Model& model2A ) const";
constexpr char kAccept[] =
    "bool vmm_WgtModelManager::accept( const ebs_String& keyA, const evc_Cue& cueA, vcv_Model& modelA ) const";
constexpr char kReject[] = "bool vmm_WgtModelManager::reject( const evc_Cue& cueA, vcv_Model& modelA ) const";
constexpr char kShrink[] = "bool vmm_WgtModelManager::shrink( int32 sizeA, vcv_Model& modelA ) const";

template <class Model>
auto& weighted(Model& modelA, const char* signatureA, const char* nameA = "modelA") {
  using Weighted = std::conditional_t<std::is_const_v<Model>, const vmm_WgtModel, vmm_WgtModel>;
  auto* const model = dynamic_cast<Weighted*>(&modelA);
  if (!model) throw ert_Error("%s:\nincorrect %s (%s)", signatureA, nameA, modelA.classId().name());
  return *model;
}

double total(const ets_DoubleVec& weightsA) { return std::accumulate(weightsA.begin(), weightsA.end(), 0.0); }

// Weights below 0 don't count.
double share(const vmm_WgtCue& entryA) { return std::max(entryA.weightE, 0.0); }

}  // namespace

void vmm_WgtCue::fields(ebs_Fields& fieldsA) {
  ebs_Object::fields(fieldsA);
  fieldsA.version(100, staticClassId());
  fieldsA.block([&] {
    fieldsA("cue ref = ", cueE);
    fieldsA("weight =  ", weightE);
  });
}

void vmm_WgtModel::fields(ebs_Fields& fieldsA) {
  ebs_Object::fields(fieldsA);
  fieldsA.version(100, staticClassId());
  fieldsA.block([&] { fieldsA("wgt cue set = ", wgtCueSetE); });
}

void vmm_WgtModel::remove(const ebs_String& keyA) {
  if (wgtCueSetE.index(keyA) >= 0) wgtCueSetE.remove(keyA);
}

void vmm_WgtModel::remove(int32 indexA) {
  if (0 <= indexA && indexA < numberOfEntries()) wgtCueSetE.remove(ebs_String(key(indexA)));
}

void vmm_WgtModel::set(const ebs_String& keyA, const evc_Cue& cueA) {
  set(keyA, vmm_WgtCue(cueA, contains(keyA) ? entry(index(keyA)).weightE : 1));
}

ets_DoubleVec vmm_WgtModel::wgtVec() const {
  ets_DoubleVec weights(numberOfEntries());
  for (int32 i = 0; i < weights.size(); ++i) weights[i] = entry(i).weightE;
  return weights;
}

void vmm_WgtModel::wgtVec(const ets_DoubleVec& vecA) {
  if (vecA.size() != numberOfEntries()) {
    throw ert_Error("%s:\nsize mismatch", "void vmm_WgtModel::wgtVec( const ets_DoubleVec& vecA )");
  }
  for (int32 i = 0; i < vecA.size(); ++i) wgtCueSetE[i].object<vmm_WgtCue>().weightE = vecA[i];
}

int32 vmm_WgtModel::weakest() const { return wgtVec().minIndex(); }

void vmm_WgtModelManager::fields(ebs_Fields& fieldsA) {
  ebs_Object::fields(fieldsA);
  fieldsA.version(100, staticClassId());
  fieldsA.block([&] {
    fieldsA("relator =             ", relatorE);
    fieldsA("norm exp =            ", normExpE);
    fieldsA("max size =            ", maxSizeE);
    fieldsA("reject target sim =   ", rejectTargetSimE);
    fieldsA("score pow arr =       ", scorePowArrE);
    fieldsA("sim pow moments =     ", simPowMomentsE);
    fieldsA("wgt base =            ", wgtBaseE);
    fieldsA("info target map set = ", infoTargetMapSetE);
    fieldsA("model sim map =       ", modelSimMapE);
    fieldsA("default score =       ", defaultScoreE);
    fieldsA("score accept filter = ", scoreAcceptFilterE);
  });
}

void vmm_WgtModelManager::free() {
  relatorE.release();
  rejectTargetSimE.release();
  scoreAcceptFilterE.release();
  scorePowArrE.clear();
  simPowMomentsE.clear();
  infoTargetMapSetE.free();
}

double vmm_WgtModelManager::powSim(const evc_Cue& cue1A, const evc_Cue& cue2A) const {
  return std::pow(std::max(double(relatorE->sim(cue1A, cue2A)), 0.0), double(normExpE));
}

float vmm_WgtModelManager::calibrated(double rawSimA, double sizeA) const {
  const float sim = float(std::pow(std::clamp(rawSimA, 0.0, 1.0), 1 / double(normExpE)));
  return modelSimMapE ? modelSimMapE->map(sim, sizeA) : sim;
}

float vmm_WgtModelManager::rawSim(const evc_Cue& cueA, const vcv_Model& modelA) const {
  constexpr char kSignature[] = "float rawSim( const evc_Cue& cueA, const vcv_Model& modelA ) const";
  if (!relatorE) throw ert_Error("%s:\nrelator missing", kSignature);
  const vmm_WgtModel& model = weighted(modelA, kSignature);
  double sum = 0, weights = 0;
  for (int32 i = 0; i < model.numberOfEntries(); ++i) {
    const double weight = share(model.entry(i));
    sum += weight * powSim(cueA, model.cue(i));
    weights += weight;
  }
  return weights > 0 ? float(sum / weights) : 0;
}

float vmm_WgtModelManager::compare(const evc_Cue& cueA, const vcv_Model& modelA) const {
  weighted(modelA, kCompare);
  return calibrated(rawSim(cueA, modelA), modelA.numberOfEntries());
}

float vmm_WgtModelManager::compare(const vcv_Model& model1A, const vcv_Model& model2A) const {
  if (!relatorE) throw ert_Error("%s:\nrelator missing", kCompareModels);
  const vmm_WgtModel& model1 = weighted(model1A, kCompareModels, "model1A");
  const vmm_WgtModel& model2 = weighted(model2A, kCompareModels, "model2A");
  double sum = 0, weights = 0;
  for (int32 i = 0; i < model1.numberOfEntries(); ++i) {
    for (int32 j = 0; j < model2.numberOfEntries(); ++j) {
      const double weight = share(model1.entry(i)) * share(model2.entry(j));
      sum += weight * powSim(model1.cue(i), model2.cue(j));
      weights += weight;
    }
  }
  return calibrated(weights > 0 ? sum / weights : 0, double(model1.numberOfEntries()) * model2.numberOfEntries());
}

ets_FloatVec vmm_WgtModelManager::infoVec(const evc_Cue& cueA, const vcv_Model& modelA) const {
  constexpr char kSignature[] =
      "ets_FloatVec vmm_WgtModelManager::infoVec( const evc_Cue& cueA, const vcv_Model& modelA ) const";
  if (!relatorE) throw ert_Error("%s:\nrelator missing", kSignature);
  const vmm_WgtModel& model = weighted(modelA, kSignature);
  const int32 size = model.numberOfEntries();
  ebs_DoubleArr sims(size);
  for (int32 i = 0; i < size; ++i) sims[i] = std::max(relatorE->sim(cueA, model.cue(i)), 0.0f);

  ets_FloatVec vec;
  for (const float exponent : scorePowArrE) vec.append(float(std::pow(double(score(cueA)), double(exponent))));
  for (const float moment : simPowMomentsE) {
    double result = moment == 0 ? 1 : 0;
    for (const double sim : sims) {
      if (moment == 0) {
        result *= std::pow(sim, 1.0 / size);
      } else {
        result += std::pow(sim, double(moment)) / size;
      }
    }
    vec.append(float(result));
  }
  return vec;
}

double vmm_WgtModelManager::weight(const evc_Cue& cueA, const vmm_WgtModel& modelA) const {
  const int32 size = modelA.numberOfEntries();
  if (size == 0 || infoTargetMapSetE.size() == 0) return 1;
  // The map for the size, or the one of the next smaller size that there is; for still smaller models the first.
  const std::vector<int64>& sizes = infoTargetMapSetE.keys();
  int64 chosen = *std::min_element(sizes.begin(), sizes.end());
  for (const int64 key : sizes) {
    if (key <= size) chosen = std::max(chosen, key);
  }
  const auto& map = infoTargetMapSetE.objectRef(chosen).object<ets_ScalarMap>();
  return std::pow(double(wgtBaseE), double(map.map(infoVec(cueA, modelA))));
}

bool vmm_WgtModelManager::accept(const ebs_String& keyA, const evc_Cue& cueA, vcv_Model& modelA) const {
  if (!relatorE) throw ert_Error("%s:\nrelator missing", kAccept);
  vmm_WgtModel& model = weighted(modelA, kAccept);
  vcv_Model::validateKey(keyA);
  if (scoreAcceptFilterE && !scoreAcceptFilterE->map(score(cueA))) return false;
  const vmm_WgtCue entry(cueA, weight(cueA, model));
  if (model.numberOfEntries() >= maxSizeE && !model.contains(keyA)) {
    if (model.numberOfEntries() == 0) return false;
    const int32 weakest = model.weakest();
    if (entry.weightE <= model.entry(weakest).weightE) return false;
    model.remove(weakest);
  }
  model.set(keyA, entry);
  return true;
}

bool vmm_WgtModelManager::reject(const evc_Cue& cueA, vcv_Model& modelA) const {
  vmm_WgtModel& model = weighted(modelA, kReject);
  if (!rejectTargetSimE) throw ert_Error("%s:\nrejectTargetSimE not defined", kReject);
  const int32 size = model.numberOfEntries();
  if (size < 2) return false;
  const float sim = compare(cueA, model);
  float target = 0;
  if (const auto* const constant = dynamic_cast<const ebs_FloatObj*>(rejectTargetSimE.ptr())) {
    target = constant->valueE;
  } else if (const auto* const map = dynamic_cast<const ets_ScalarOperator*>(rejectTargetSimE.ptr())) {
    target = map->map(sim);
  } else {
    throw ert_Error("%s:\nunhandled rejectTargetSimE (%s)", kReject, rejectTargetSimE->classId().name());
  }
  if (sim <= target) return false;

  // The nearest weights for which the mean comes to the target.
  const double targetPow =
      std::pow(double(modelSimMapE ? modelSimMapE->inverse(target, size) : target), double(normExpE));
  ets_DoubleVec weights = model.wgtVec(), excess(size);
  for (int32 i = 0; i < size; ++i) excess[i] = powSim(cueA, model.cue(i)) - targetPow;
  if (excess.norm2() == 0) return false;
  weights -= excess * (ebs_dotProduct(weights.data(), excess.data(), size) / excess.norm2());
  for (double& weight : weights) weight = std::max(weight, 1e-10);
  weights *= size / total(weights);
  model.wgtVec(weights);
  return true;
}

bool vmm_WgtModelManager::shrink(int32 sizeA, vcv_Model& modelA) const {
  if (sizeA < 0) throw ert_Error("%s:\nsizeA (%i) < 0", kShrink, sizeA);
  vmm_WgtModel& model = weighted(modelA, kShrink);
  const bool isLarger = model.numberOfEntries() > sizeA;
  while (model.numberOfEntries() > sizeA) model.remove(model.weakest());
  return isLarger;
}
