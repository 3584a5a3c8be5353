#pragma once

#include "foundation/ebs/ObjectSets.h"
#include "recognition/vqc/Cue.h"

// Compares quantised templates by the weighted sum of the products of their values. Trained weights say how much each
// value tells; the last words of a template, in which single values tell little, have one weight each. When the sum
// lags behind its thresholds, the rest is not looked at.
//
// This is what the two relators of this file have in common. They throw until they have their data, which `init` checks
// and prepares; reading does it too.
class vqc_WeightedRelator : public evc_Relator {
 public:
  void init() const override;

  int32 cueFormatId() const override { return cueFormatIdE; }
  bool isNative() const override { return true; }
  using evc_Relator::sim;
  float sim(const uint32* arr1A, int32 arr1SizeA, const uint32* arr2A, int32 arr2SizeA) const final;
  // The report has a line for each thing that is wrong.
  bool isConsistent(const void* templatePtrA, ebs_String* reportPtrA) const final;

  // Under 0 the weights (ebs_FloatArr), under 1 the bits of a value (ebs_IntObj), under 2 the delta (ebs_FloatObj).
  ebs_RefTo<ebs_ObjectSet> dataE;
  ebs_FloatArr trmThrArrE;           // what the sum must reach after each stage; each stage is twice as long
  float unbiasExpE = 0;              // from equal weights, at 0, to the trained ones
  float groupFractionE = 0;          // of the words with one weight each
  bool applyInternalDeltaE = false;  // adds the delta to the sum
  float simFactorE = 0;              // from the sum to the similarity
  float simDeltaE = 0;
  bool logisticMapE = false;  // through the logistic function
  int32 cueFormatIdE = -1;    // the only templates that are taken; -1: any

 protected:
  struct Prepared {
    int32 bits = 0;  // of a value; 0 until the data are prepared
    int32 packSize = 0;
    int32 words = 0;
    int32 singleWords = 0;  // whose values have their own weights, which come first
    ebs_FloatArr weights;
    float delta = 0;
  };

  // Prepares the data that a stream brought, if there are any.
  void initRead() const;
  const Prepared& prepared(const char* signatureA) const;
  virtual void checkBits(int32) const {}
  virtual const char* initSignature() const = 0;

  // The weighted sum of two templates' values. Throws when there are too few.
  float rawSum(evc_Words data1A, evc_Words data2A) const;
  float linearSim(float rawSumA, float invNorm1A, float invNorm2A) const {
    return float(simDeltaE + double(rawSumA) * (invNorm1A * invNorm2A) * simFactorE);
  }

  // The similarity of two templates of the right class. Both hold as many words as they state.
  virtual float compare(evc_Words words1A, evc_Words words2A) const = 0;
  virtual const ebs_ClassId& cueClass() const = 0;
  // Adds what else is wrong with a template's header.
  virtual void checkHeader(evc_Words, std::string&) const {}

 private:
  double fourBitSum(const uint32* data1A, const uint32* data2A) const;
  double anyBitSum(const uint32* data1A, const uint32* data2A) const;
  float checkedSim(evc_Words words1A, evc_Words words2A) const;
  std::string report(evc_Words wordsA) const;

  mutable Prepared preparedE;
};

// For vqc_Cue, with values of any size.
class vqc_Relator : public vqc_WeightedRelator {
  ebs_CLASS(vqc_Relator);

  void fields(ebs_Fields& fieldsA) override;

  bool acceptsFirst(const evc_Cue& cueA) const override { return cueA.isKindOf(vqc_Cue::staticClassId()); }
  bool acceptsSecond(const evc_Cue& cueA) const override { return acceptsFirst(cueA); }
  using vqc_WeightedRelator::sim;
  float sim(const evc_Cue& cue1A, const evc_Cue& cue2A) const override;
  uint32 imageStamp(const evc_Cue& cueA) const override;
  uint32 imageStamp(const uint32* arrA, int32 arrSizeA) const override;

  float rawSim(const vqc_Cue& cue1A, const vqc_Cue& cue2A) const;

  float imageStampFactorE = 1;   // for templates of one picture
  float imageStampThrE = 0.98f;  // of cues, only below this similarity

 protected:
  const char* initSignature() const override { return "void dqc_Relator::init() const"; }
  float compare(evc_Words words1A, evc_Words words2A) const override;
  const ebs_ClassId& cueClass() const override { return vqc_Cue::staticClassId(); }
  void checkHeader(evc_Words wordsA, std::string& reportA) const override;
};

// For vqc_AdvancedCue.
class vqc_AdvancedRelator : public vqc_WeightedRelator {
  ebs_CLASS(vqc_AdvancedRelator);

  void fields(ebs_Fields& fieldsA) override;

  using vqc_WeightedRelator::sim;
  float sim(const evc_Cue& cue1A, const evc_Cue& cue2A) const override;
  // Mends one wrong bit. 0: sound, 1: mended, 2 and 3: beyond repair, 4 to 7: no such template.
  int32 repair(void* templatePtrA, int32 sizeInBytesA) const override;

  float rawSim(const vqc_AdvancedCue& cue1A, const vqc_AdvancedCue& cue2A) const;

 protected:
  void checkBits(int32 bitsA) const override;
  const char* initSignature() const override { return "void vqc_AdvancedRelator::init()"; }
  float compare(evc_Words words1A, evc_Words words2A) const override;
  const ebs_ClassId& cueClass() const override { return vqc_AdvancedCue::staticClassId(); }
};
