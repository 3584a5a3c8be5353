#pragma once

#include "patch_detectors/vlf/Feature.h"

// Decision trees of features. They have no stages of their own.

// Adds the activity of its evaluator and goes on with one of two features, or ends where there is none. Without an
// evaluator it leaves an opinion as it is, and has no size and no specs.
class vlf_Branch : public vlf_Feature {
  ebs_CLASS(vlf_Branch);

  void fields(ebs_Fields& fieldsA) override;

  int32 patchWidth() const override { return evaluator().patchWidth(); }
  int32 patchHeight() const override { return evaluator().patchHeight(); }
  using vlf_Feature::specs;
  const vlf_Specs& specs() const override { return evaluator().specs(); }
  int32 scanStep() const override { return evaluator().scanStep(); }

  float activity(const vlf_Patch& patchA) const override;
  using vlf_Feature::evaluate;
  // The confidence becomes the activity.
  int32 evaluate(const vlf_Patch& patchA, vlf_Opinion& opinionA) const override;

  void roll(float angleA) override;
  void mirror(float angleA) override;

 private:
  // Throws when there is none.
  const vlf_Feature& evaluator() const { return *evalE; }

  ebs_RefTo<vlf_Feature> evalE;
  float thrE = 0;
  ebs_RefTo<vlf_Feature> posE;  // from this activity on
  ebs_RefTo<vlf_Feature> negE;  // below it
};

// A tree with specs of its own. Without a root it accepts every window.
class vlf_Tree : public vlf_Feature {
  ebs_CLASS(vlf_Tree);

  void fields(ebs_Fields& fieldsA) override;

  int32 patchWidth() const override { return rootE->patchWidth(); }
  int32 patchHeight() const override { return rootE->patchHeight(); }
  const vlf_Specs& specs() const override { return specsE; }
  void specs(const vlf_Specs& specsA) override { specsE = specsA; }

  float activity(const vlf_Patch& patchA) const override;
  using vlf_Feature::evaluate;
  int32 evaluate(const vlf_Patch& patchA, vlf_Opinion& opinionA) const override;

  void roll(float angleA) override;
  void mirror(float angleA) override;

 private:
  ebs_RefTo<vlf_Feature> rootE;
  vlf_Specs specsE;
};
