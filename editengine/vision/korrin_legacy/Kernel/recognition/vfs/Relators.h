#pragma once

#include "mathematics/ets/Maps.h"
#include "recognition/vfs/SimNormers.h"

// Rates two cues by the vector that relates them: through a scalar map from -1 to 1, or without one by its sum.
class vfs_ScalarMapRelator : public evc_Relator {
  ebs_CLASS(vfs_ScalarMapRelator);

  void fields(ebs_Fields& fieldsA) override;
  using evc_Relator::sim;
  float sim(const evc_Cue& cue1A, const evc_Cue& cue2A) const override;

  ebs_RefTo<ets_ScalarMap> scalarMapE;
};

// Compares a cue with a gallery by a relator, or as the cues do themselves, and norms the similarities.
class vfs_RelatorSimNormerArrRelator : public evc_ArrRelator {
  ebs_CLASS(vfs_RelatorSimNormerArrRelator);

  void fields(ebs_Fields& fieldsA) override;
  ebs_FloatArr& sim(const evc_Cue& cueA, const ebs_ObjectCollection& cueArrA, ebs_FloatArr& simArrA) const override;

  ebs_RefTo<evc_Relator> relatorE;
  ebs_RefTo<vfs_SimNormer> simNormerE;
};
