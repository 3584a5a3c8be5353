#pragma once

#include "foundation/ebs/ObjectCollection.h"
#include "patch_detectors/vlf/Feature.h"

// Features that run one after the other as one longer cascade: each continues from the activity of the one before it.
class vlf_Sequence : public vlf_Feature {
  ebs_CLASS(vlf_Sequence);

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

  ebs_ObjectArrOf<vlf_Feature> arrE;
  int32 activeSizeE = 0;
};
