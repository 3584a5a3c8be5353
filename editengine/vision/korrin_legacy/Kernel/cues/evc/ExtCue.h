#pragma once

#include "cues/evc/Cue.h"

// A template (see Template.h) as a cue. It stays the caller's, who knows that it is as long as it states. Streams do
// not hold it.
class evc_ExtCue : public evc_Cue {
  ebs_CLASS(evc_ExtCue);

  evc_ExtCue() = default;
  explicit evc_ExtCue(const uint32* arrA) : arrPtrE(arrA) {}

  void fields(ebs_Fields& fieldsA) override;

  // The template of a cue of this class; throws with the signature for other cues and when there is none.
  static const uint32* arr(const evc_Cue& cueA, const char* signatureA);

  const uint32* arrPtrE = nullptr;

 protected:
  float similarity(const evc_Cue& cueA) const override;
};

// Compares templates as a function of the caller does or else as another relator, and other cues when it has neither.
// Both stay the caller's; streams hold neither.
class evc_ExtRelator : public evc_Relator {
  ebs_CLASS(evc_ExtRelator);

  using SimFPtr = float (*)(void* contextA, const uint32* arr1A, const uint32* arr2A);

  void fields(ebs_Fields& fieldsA) override;

  bool isNative() const override { return simRelatorPtrE && simRelatorPtrE->isNative(); }
  using evc_Relator::sim;
  float sim(const evc_Cue& cue1A, const evc_Cue& cue2A) const override;
  uint32 imageStamp(const evc_Cue& cueA) const override;
  uint32 imageStamp(const uint32* arrA, int32 arrSizeA) const override {
    return simRelatorPtrE ? simRelatorPtrE->imageStamp(arrA, arrSizeA) : 0;
  }
  // Throws without another relator.
  bool isConsistent(const void* templatePtrA, ebs_String* reportPtrA) const override;

  SimFPtr simFPtrE = nullptr;
  void* contextPtrE = nullptr;  // for the function
  const evc_Relator* simRelatorPtrE = nullptr;
};
