#include "patch_detectors/vlf/Sequence.h"

void vlf_Sequence::fields(ebs_Fields& fieldsA) {
  ebs_Object::fields(fieldsA);
  fieldsA.version(100, staticClassId());
  fieldsA("arr = ", arrE);
  fieldsA("active size = ", activeSizeE);
  if (fieldsA.writing()) return;
  for (int32 i = 0; i < arrE.size(); ++i) vlf_checkPatchSize(*this, arrE[i]);
}

int32 vlf_Sequence::patchWidth() const { return arrE.size() > 0 ? arrE[0].patchWidth() : 0; }
int32 vlf_Sequence::patchHeight() const { return arrE.size() > 0 ? arrE[0].patchHeight() : 0; }
int32 vlf_Sequence::scanStep() const { return arrE.size() > 0 ? arrE[0].scanStep() : 1; }

const vlf_Specs& vlf_Sequence::specs() const {
  if (arrE.size() == 0) throw ert_Error("%s:\nsequence is empty", "const vlf_Specs& vlf_Sequence::specs() const");
  return arrE[arrE.size() - 1].specs();
}

void vlf_Sequence::specs(const vlf_Specs& specsA) {
  if (arrE.size() == 0) {
    throw ert_Error("%s:\nsequence is empty", "void vlf_Sequence::specs( const vlf_Specs& specsA )");
  }
  for (int32 i = 0; i < arrE.size(); ++i) arrE[i].specs(specsA);
}

template <class Function>
int32 vlf_Sequence::sum(int32 countA, Function functionA) const {
  int32 sum = 0;
  for (int32 i = 0; i < countA; ++i) sum += functionA(arrE[i]);
  return sum;
}

int32 vlf_Sequence::atoms() const {
  return sum(arrE.size(), [](const vlf_Feature& feature) { return feature.atoms(); });
}

int32 vlf_Sequence::stages() const {
  return sum(arrE.size(), [](const vlf_Feature& feature) { return feature.stages(); });
}

int32 vlf_Sequence::activeStages() const {
  return sum(activeSizeE == -1 ? arrE.size() : activeCount(),
             [](const vlf_Feature& feature) { return feature.activeStages(); });
}

void vlf_Sequence::activeStages(int32 stagesA) {
  if (stagesA <= 0) throw ert_Error("%s:\nstagesA <= 0", "void vlf_Sequence::activeStages( int32 stagesA )");
  activeSizeE = 0;
  for (int32 left = stagesA; left > 0 && activeSizeE < arrE.size(); ++activeSizeE) {
    vlf_Feature& next = arrE[activeSizeE];
    if (left < next.stages()) {
      next.activeStages(left);
    } else {
      next.resetActiveStages();
    }
    left -= next.stages();
  }
}

void vlf_Sequence::resetActiveStages() {
  for (int32 i = 0; i < arrE.size(); ++i) arrE[i].resetActiveStages();
  activeSizeE = arrE.size();
}

void vlf_Sequence::checkIntegrity() const {
  for (int32 i = 0; i < arrE.size(); ++i) arrE[i].checkIntegrity();
}

float vlf_Sequence::activity(const vlf_Patch& patchA) const {
  float activity = 0;
  for (int32 i = 0; i < activeCount(); ++i) activity += arrE[i].activity(patchA);
  return activity;
}

template <class Function>
int32 vlf_Sequence::run(vlf_Opinion& opinionA, Function evaluateA) const {
  for (int32 i = 0; i < activeCount() && evaluateA(arrE[i]) == vlf_Opinion::PASSED; ++i) {
  }
  return opinionA.statusE;
}

int32 vlf_Sequence::evaluate(const vlf_Patch& patchA, vlf_Opinion& opinionA) const {
  return run(opinionA, [&](const vlf_Feature& feature) { return feature.evaluate(patchA, opinionA); });
}

int32 vlf_Sequence::evaluate(const vlf_Patch& patchA, float invSigmaA, vlf_Opinion& opinionA) const {
  return run(opinionA, [&](const vlf_Feature& feature) { return feature.evaluate(patchA, invSigmaA, opinionA); });
}

int32 vlf_Sequence::accept(const vlf_Patch& patchA) const {
  vlf_Opinion opinion;
  opinion.reset();
  return evaluate(patchA, opinion);
}

int32 vlf_Sequence::accept(const vlf_Patch& patchA, float invSigmaA) const {
  vlf_Opinion opinion;
  opinion.reset();
  return evaluate(patchA, invSigmaA, opinion);
}

void vlf_Sequence::roll(float angleA) {
  for (int32 i = 0; i < arrE.size(); ++i) arrE[i].roll(angleA);
}

void vlf_Sequence::mirror(float angleA) {
  for (int32 i = 0; i < arrE.size(); ++i) arrE[i].mirror(angleA);
}
