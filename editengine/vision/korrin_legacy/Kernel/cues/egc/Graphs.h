#pragma once

#include "cues/egc/GaborParam.h"
#include "cues/evc/CueGraph.h"

// The set of wavelets of a graph's cues, which must be a Cues; throws when they are others.
template <class Cues>
const egc_GaborParam& egc_gaborParamOf(const evc_CueGraph& graphA) {
  const auto* const cues = dynamic_cast<const Cues*>(&graphA.cues());
  if (!cues) {
    throw ert_Error(
        "const egc_GaborParam& %s::gaborParam() const: cannot extract gabor parameter form cue data collection '%s'",
        graphA.classId().name(), graphA.cues().classId().name());
  }
  return cues->gaborParam();
}
