#pragma once

#include "cues/evc/Cue.h"

// How the correlation of two features becomes their similarity: by a logistic function about the centre, the steeper,
// the greater the factor. Two features are compared with the mean of theirs.
struct evc_FermiMap {
  float centerE = 0;
  float factorE = 20;

  evc_FermiMap mean(const evc_FermiMap& mapA) const {
    return {(centerE + mapA.centerE) * 0.5f, (factorE + mapA.factorE) * 0.5f};
  }
  float map(float correlationA) const { return ebs_fastFermi((correlationA - centerE) * factorE); }
};

// A feature vector. Only vectors of one format, that is of one converter, compare.
class evc_FloatCue : public evc_Cue {
  ebs_CLASS(evc_FloatCue);

  void fields(ebs_Fields& fieldsA) override;
  void free() override { vecE.free(); }

  int32 formatId() const override { return formatIdE; }
  // The products of the elements.
  void vec(const evc_Cue& cueA, ets_FloatVec& vecA) const override;

  int32 formatIdE = 0;
  evc_FermiMap simMapE;
  ets_FloatVec vecE;

 protected:
  // Of vectors that differ in size, the first elements count.
  float similarity(const evc_Cue& cueA) const override;

 private:
  const evc_FloatCue& comparable(const evc_Cue& cueA, const char* signatureA) const;
};
