#pragma once

#include "foundation/ebs/ObjectCollection.h"

// Clusters stand in an array with an id for each cue: the cluster's number, or -1 for a cue without one.

// Numbers the clusters from 0 on without gaps, in their old order. Those with more members than the size are dealt out
// to several; a size below 1 keeps them whole. Returns how many there are.
int32 vfr_numberClusters(ebs_IntArr& idArrA, int32 maxClusterSizeA);

// Throws when there is not one id for each cue.
void vfr_checkIds(const char* signatureA, const ebs_ObjectCollection& cueArrA, const ebs_IntArr& idArrA);

// Adds new clusters of cues that have none to those in a caller's array.
class vfr_NewClusters {
 public:
  // The class is the one that fails, should the cues and ids not fit together.
  vfr_NewClusters(const char* classNameA, const ebs_ObjectCollection& cueArrA, ebs_IntArr& idArrA);

  // The cues that had no cluster at first.
  const ebs_IntArr& freeCues() const { return freeE; }
  // Takes over the clusters that idArrA holds for some of them. Throws when one has got a cluster meanwhile.
  void add(const ebs_IntArr& cuesA, ebs_IntArr idArrA, int32 maxClusterSizeA);
  int32 count() const { return countE; }

 private:
  std::string signatureE;
  ebs_IntArr& idArrE;
  ebs_IntArr freeE;
  int32 baseE = 0;
  int32 countE = 0;
};
