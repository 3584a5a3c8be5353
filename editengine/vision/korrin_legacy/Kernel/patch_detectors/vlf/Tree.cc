#include "patch_detectors/vlf/Tree.h"

void vlf_Branch::fields(ebs_Fields& fieldsA) {
  ebs_Object::fields(fieldsA);
  fieldsA.version(100, staticClassId());
  fieldsA("eval = ", evalE);
  fieldsA("thr =  ", thrE);
  fieldsA("pos =  ", posE);
  fieldsA("neg =  ", negE);
  if (fieldsA.writing() || !evalE) return;
  for (const auto* ref : {&posE, &negE}) {
    if (*ref) vlf_checkPatchSize(*this, **ref);
  }
}

float vlf_Branch::activity(const vlf_Patch& patchA) const {
  vlf_Opinion opinion;
  evaluate(patchA, opinion);
  return opinion.activityE;
}

int32 vlf_Branch::evaluate(const vlf_Patch& patchA, vlf_Opinion& opinionA) const {
  if (!evalE) return opinionA.statusE;
  opinionA.activityE += evalE->activity(patchA);
  opinionA.confidenceE = opinionA.activityE;
  const bool isBelow = opinionA.activityE < thrE;
  opinionA.statusE = isBelow ? vlf_Opinion::REJECTED : vlf_Opinion::PASSED;
  const vlf_Feature* const next = (isBelow ? negE : posE).ptr();
  return next ? next->evaluate(patchA, opinionA) : opinionA.statusE;
}

void vlf_Branch::roll(float angleA) {
  for (auto* ref : {&evalE, &posE, &negE}) {
    if (*ref) (*ref)->roll(angleA);
  }
}

void vlf_Branch::mirror(float angleA) {
  for (auto* ref : {&evalE, &posE, &negE}) {
    if (*ref) (*ref)->mirror(angleA);
  }
}

void vlf_Tree::fields(ebs_Fields& fieldsA) {
  ebs_Object::fields(fieldsA);
  fieldsA.version(100, staticClassId());
  fieldsA("root =  ", rootE);
  fieldsA("specs = ", specsE);
}

float vlf_Tree::activity(const vlf_Patch& patchA) const {
  vlf_Opinion opinion;
  evaluate(patchA, opinion);
  return opinion.activityE;
}

int32 vlf_Tree::evaluate(const vlf_Patch& patchA, vlf_Opinion& opinionA) const {
  return rootE ? rootE->evaluate(patchA, opinionA) : int32(vlf_Opinion::PASSED);
}

void vlf_Tree::roll(float angleA) {
  if (rootE) rootE->roll(angleA);
  specsE.roll(angleA);
}

void vlf_Tree::mirror(float angleA) {
  if (rootE) rootE->mirror(angleA);
  specsE.mirror(angleA);
}
