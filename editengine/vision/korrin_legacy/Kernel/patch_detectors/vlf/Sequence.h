#pragma once

#include "foundation/ebs/ObjectCollection.h"
#include "patch_detectors/vlf/Feature.h"

// Features that run one after the other as one longer cascade: each continues from the activity of the one before it.
template <class Feature>
class vlf_SequenceOf : public Feature {
 public:
  void fields(ebs_Fields& fieldsA) override;

  // Of the first feature; 0, 0 and 1 without any.
  int32 patchWidth() const override;
  int32 patchHeight() const override;
  int32 scanStep() const override;
  // Of the last feature; both throw without any.
  const vlf_Specs& specs() const override;
  // Of all features.
  void specs(const vlf_Specs& specsA) override;

  int32 atoms() const override;
  int32 stages() const override;
  int32 activeStages() const override;
  // Throws for 0 and less.
  void activeStages(int32 stagesA) override;
  void resetActiveStages() override;
  void checkIntegrity() const override;

  float activity(const vlf_Patch& patchA) const override;
  int32 evaluate(const vlf_Patch& patchA, vlf_Opinion& opinionA) const override;
  int32 evaluate(const vlf_Patch& patchA, float invSigmaA, vlf_Opinion& opinionA) const override;
  // Both reject when no feature is active.
  int32 accept(const vlf_Patch& patchA) const override;
  int32 accept(const vlf_Patch& patchA, float invSigmaA) const override;

  void roll(float angleA) override;
  void mirror(float angleA) override;

 private:
  // How many features are run.
  int32 activeCount() const { return std::clamp(activeSizeE, 0, arrE.size()); }
  template <class Function>
  int32 sum(int32 countA, Function functionA) const;
  template <class Function>
  int32 run(vlf_Opinion& opinionA, Function evaluateA) const;

  ebs_ObjectArrOf<Feature> arrE;
  int32 activeSizeE = 0;
};

class vlf_Sequence : public vlf_SequenceOf<vlf_Feature> {
  ebs_CLASS(vlf_Sequence);
};

template <class Feature>
void vlf_SequenceOf<Feature>::fields(ebs_Fields& fieldsA) {
  this->ebs_Object::fields(fieldsA);
  fieldsA.version(100, this->classId());
  fieldsA("arr = ", arrE);
  fieldsA("active size = ", activeSizeE);
  if (fieldsA.writing()) return;
  for (int32 i = 0; i < arrE.size(); ++i) vlf_checkPatchSize(*this, arrE[i]);
}

template <class Feature>
int32 vlf_SequenceOf<Feature>::patchWidth() const {
  return arrE.size() > 0 ? arrE[0].patchWidth() : 0;
}
template <class Feature>
int32 vlf_SequenceOf<Feature>::patchHeight() const {
  return arrE.size() > 0 ? arrE[0].patchHeight() : 0;
}
template <class Feature>
int32 vlf_SequenceOf<Feature>::scanStep() const {
  return arrE.size() > 0 ? arrE[0].scanStep() : 1;
}

template <class Feature>
const vlf_Specs& vlf_SequenceOf<Feature>::specs() const {
  if (arrE.size() == 0) this->refuse("const vlf_Specs& vlf_Sequence::specs() const", "sequence is empty");
  return arrE[arrE.size() - 1].specs();
}

template <class Feature>
void vlf_SequenceOf<Feature>::specs(const vlf_Specs& specsA) {
  if (arrE.size() == 0) this->refuse("void vlf_Sequence::specs( const vlf_Specs& specsA )", "sequence is empty");
  for (int32 i = 0; i < arrE.size(); ++i) arrE[i].specs(specsA);
}

template <class Feature>
template <class Function>
int32 vlf_SequenceOf<Feature>::sum(int32 countA, Function functionA) const {
  int32 sum = 0;
  for (int32 i = 0; i < countA; ++i) sum += functionA(arrE[i]);
  return sum;
}

template <class Feature>
int32 vlf_SequenceOf<Feature>::atoms() const {
  return sum(arrE.size(), [](const Feature& feature) { return feature.atoms(); });
}

template <class Feature>
int32 vlf_SequenceOf<Feature>::stages() const {
  return sum(arrE.size(), [](const Feature& feature) { return feature.stages(); });
}

template <class Feature>
int32 vlf_SequenceOf<Feature>::activeStages() const {
  return sum(activeSizeE == -1 ? arrE.size() : activeCount(),
             [](const Feature& feature) { return feature.activeStages(); });
}

template <class Feature>
void vlf_SequenceOf<Feature>::activeStages(int32 stagesA) {
  if (stagesA <= 0) this->refuse("void vlf_Sequence::activeStages( int32 stagesA )", "stagesA <= 0");
  activeSizeE = 0;
  for (int32 left = stagesA; left > 0 && activeSizeE < arrE.size(); ++activeSizeE) {
    Feature& next = arrE[activeSizeE];
    if (left < next.stages()) {
      next.activeStages(left);
    } else {
      next.resetActiveStages();
    }
    left -= next.stages();
  }
}

template <class Feature>
void vlf_SequenceOf<Feature>::resetActiveStages() {
  for (int32 i = 0; i < arrE.size(); ++i) arrE[i].resetActiveStages();
  activeSizeE = arrE.size();
}

template <class Feature>
void vlf_SequenceOf<Feature>::checkIntegrity() const {
  for (int32 i = 0; i < arrE.size(); ++i) arrE[i].checkIntegrity();
}

template <class Feature>
float vlf_SequenceOf<Feature>::activity(const vlf_Patch& patchA) const {
  float activity = 0;
  for (int32 i = 0; i < activeCount(); ++i) activity += arrE[i].activity(patchA);
  return activity;
}

template <class Feature>
template <class Function>
int32 vlf_SequenceOf<Feature>::run(vlf_Opinion& opinionA, Function evaluateA) const {
  for (int32 i = 0; i < activeCount() && evaluateA(arrE[i]) == vlf_Opinion::PASSED; ++i) {
  }
  return opinionA.statusE;
}

template <class Feature>
int32 vlf_SequenceOf<Feature>::evaluate(const vlf_Patch& patchA, vlf_Opinion& opinionA) const {
  return run(opinionA, [&](const Feature& feature) { return feature.evaluate(patchA, opinionA); });
}

template <class Feature>
int32 vlf_SequenceOf<Feature>::evaluate(const vlf_Patch& patchA, float invSigmaA, vlf_Opinion& opinionA) const {
  return run(opinionA, [&](const Feature& feature) { return feature.evaluate(patchA, invSigmaA, opinionA); });
}

template <class Feature>
int32 vlf_SequenceOf<Feature>::accept(const vlf_Patch& patchA) const {
  vlf_Opinion opinion;
  opinion.reset();
  return evaluate(patchA, opinion);
}

template <class Feature>
int32 vlf_SequenceOf<Feature>::accept(const vlf_Patch& patchA, float invSigmaA) const {
  vlf_Opinion opinion;
  opinion.reset();
  return evaluate(patchA, invSigmaA, opinion);
}

template <class Feature>
void vlf_SequenceOf<Feature>::roll(float angleA) {
  for (int32 i = 0; i < arrE.size(); ++i) arrE[i].roll(angleA);
}

template <class Feature>
void vlf_SequenceOf<Feature>::mirror(float angleA) {
  for (int32 i = 0; i < arrE.size(); ++i) arrE[i].mirror(angleA);
}
