#pragma once

#include "network_detectors/vin/Net.h"
#include "patch_detectors/vlf/Feature.h"

// Cascade features that ask a network about the window, so that cascades can mix networks with other features. The
// first value that the network answers adds to the activity, which must then exceed the threshold. A feature is one
// stage; without a network it accepts every window, and adds nothing.
template <class Net>
class vin_NetFeature : public vlf_Feature {
 public:
  using Image = typename Net::Image;

  void fields(ebs_Fields& fieldsA) override;
  void free() override { netE.release(); }

  int32 patchWidth() const override { return patchWidthE; }
  int32 patchHeight() const override { return patchHeightE; }
  const vlf_Specs& specs() const override { return specsE; }
  void specs(const vlf_Specs& specsA) override { specsE = specsA; }
  int32 stages() const override { return 1; }
  // Throws unless there is a network, made for such windows and with an answer. Reading a network checks it so.
  void checkIntegrity() const override;

  float activity(const vlf_Patch& patchA) const override;
  int32 evaluate(const vlf_Patch& patchA, vlf_Opinion& opinionA) const override;
  using vlf_Feature::evaluate;

  // Both throw, as networks do not turn; only a roll by 0 changes nothing.
  void roll(float angleA) override;
  void mirror(float angleA) override;

  // What the network sees of a window. Returns imageA.
  virtual Image& createInput(const vlf_Patch& patchA, Image& imageA) const = 0;

  int32 patchWidthE = 0;
  int32 patchHeightE = 0;
  // For normalised windows: what is added to the variance of the pixels, and its least value.
  float groundVarianceE = 0;
  float minVarianceE = 0;
  vlf_Specs specsE;
  float factorE = 1;  // for the network's answer
  float rejThrE = 0;
  bool normalizeVarianceE = false;  // to mean 0 and variance 1; otherwise the network sees the pixels as they are
  ebs_ObjectRef netE;               // a Net or none
  bool classicConfidenceE = true;   // the confidence grows by the margin alone, as that of other cascades

 protected:
  // Makes a Net of what was read, where that is possible.
  virtual void convertNet() {}

 private:
  float answer(const vlf_Patch& patchA) const;
};

class vin_Feature : public vin_NetFeature<vin_Net> {
  ebs_CLASS(vin_Feature);

  vin_Image& createInput(const vlf_Patch& patchA, vin_Image& imageA) const override;
};

// Also reads streams with a float network, which it converts.
class vin_Int8Feature : public vin_NetFeature<vin_Int8Net> {
  ebs_CLASS(vin_Int8Feature);

  vin_Int8Image& createInput(const vlf_Patch& patchA, vin_Int8Image& imageA) const override;

 protected:
  void convertNet() override;
};
