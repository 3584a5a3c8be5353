#pragma once

#include <memory>

#include "foundation/ert/Scratch.h"
#include "recognition/vcr/Growth.h"

// What the library's clusterers share: all but where the similarities come from. Besides the clusters of the cues they
// tell how sure each cue is to belong there. Cues that belong to no cluster afterwards have the id 0. They return the
// number of clusters that were made, of cues that were assigned, or of clusters that went; and -1 when the similarities
// could not be had.
class vcr_BaseClusterer : public evc_Clusterer {
 public:
  int32 threads() const override { return threadsE; }
  void setThreads(int32 threadsA) override { threadsE = threadsA; }
  int64 lastCacheBytes() const override { return *lastCacheBytesE; }

  using evc_Clusterer::assignClusters;
  using evc_Clusterer::createClusters;
  int32 createClusters(const evc_Relator& relatorA, float thrA, evc_CueInfoArr& cueInfoArrA) const override;
  int32 assignClusters(const evc_Relator& relatorA, float thrA, evc_CueInfoArr& cueInfoArrA) const override;
  int32 mergeClusters(const evc_Relator& relatorA, float thrA, evc_CueInfoArr& cueInfoArrA) const override;
  // Left to the fallback clusterer.
  int32 createClusterSubSet(const ebs_ObjectCollection& cueArrA, const evc_Relator& relatorA, int32 sizeA,
                            ebs_IntArr& indexArrA) const override;

  float minSimThrE = 0.7f;   // in place of a negative threshold
  float maxSimThrE = 0.98f;  // above it, pictures are nearly the same: see vcr_Growth
  ebs_RefTo<evc_Clusterer> fallbackClustererE;

 protected:
  // What "createClusters", "assignClusters" or "mergeClusters" has to know about the records; empty when it cannot be
  // had. Also sets the number of bytes that this takes.
  virtual std::unique_ptr<vcr_Similarities> similarities(float thrA, const vcr_CueInfoBase& baseA,
                                                         const char* functionA) const = 0;
  // See vcr_Growth.
  virtual bool usesTopList() const { return false; }

  int32 threadsE = 0;  // kept for callers: the work is done on theirs
  mutable ert_Scratch<int64> lastCacheBytesE;

 private:
  float threshold(float thrA) const { return std::clamp(thrA >= 0 ? thrA : minSimThrE, 0.f, 1.f); }
  int32 createClusters(float thrA, vcr_CueInfoBase& baseA) const;
  int32 mergeClusters(float thrA, vcr_CueInfoBase& baseA) const;
};
