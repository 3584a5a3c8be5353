#pragma once

#include <vector>

#include "cues/evc/Clusterer.h"

// Compares the probe with every cue of the gallery, which stays the caller's. Copies and streams hold neither the
// gallery nor the relator.
class vcs_Exhaustive : public evc_Searcher {
  ebs_CLASS(vcs_Exhaustive);

  vcs_Exhaustive() = default;
  vcs_Exhaustive(const vcs_Exhaustive& searcherA) : evc_Searcher(searcherA) {}
  vcs_Exhaustive& operator=(const vcs_Exhaustive&) { return *this; }

  void fields(ebs_Fields& fieldsA) override;

  void assign(const ebs_ObjectCollection& cueArrA, const evc_Relator& relatorA) override;
  // Of equally similar cues, the first in the gallery comes first.
  int32 search(const evc_Cue& probeA, int32 sizeA, ebs_IntArr& idxArrA, ebs_FloatArr& simArrA) const override;

 private:
  ebs_RefTo<evc_Relator> relatorE;
  std::vector<const evc_Cue*> galleryE;
};

// The settings of a searcher that needs threads, which the kernel is built without: whatever it is asked for throws.
class vcs_RandomFlatCluster : public evc_Searcher {
  ebs_CLASS(vcs_RandomFlatCluster);

  void fields(ebs_Fields& fieldsA) override;

  void assign(const ebs_ObjectCollection& cueArrA, const evc_Relator& relatorA) override;
  int32 clusterStep();
  void saveClusterData(esm_OutStream& outA) const override;
  void loadClusterData(esm_InStream& inA) override;
  int32 search(const evc_Cue& probeA, int32 sizeA, ebs_IntArr& idxArrA, ebs_FloatArr& simArrA) const override;

  uint32 randomSeedE = 0;
  int32 clustersE = 0;
  float searchDensityE = 0;
};
