#pragma once

#include "cues/evc/CueCollection.h"

// Several cues or vectors with a weight each. The weighted sum of their similarities goes through a logistic map.
class vfr_SivCue : public evc_Cue {
  ebs_CLASS(vfr_SivCue);

  void fields(ebs_Fields& fieldsA) override;

  // The similarities of the parts, without weights.
  ebs_FloatArr simArr(const evc_Cue& cueA) const;

  int32 idE = 0;          // only cues with the same one compare
  ebs_ObjectArr vecArrE;  // all of them cues, ets_FloatVecs or ets_CompactVecs
  ebs_FloatArr thrArrE;   // of no use to the similarity, as the status
  ebs_FloatArr wgtArrE;
  float fermiCenterE = 0.5f;
  float fermiFactorE = 4;
  ebs_FloatArr statusArrE;

 protected:
  float similarity(const evc_Cue& cueA) const override;
};
