#pragma once

#include "recognition/vcr/BaseClusterer.h"
#include "recognition/vcr/SimCache.h"

// Groups cues, and keeps as many similarities in memory as it may. The others are computed again whenever they are
// needed, which takes longer and leads to the same clusters.
class vcr_Clusterer : public vcr_BaseClusterer {
  ebs_CLASS(vcr_Clusterer);

  void fields(ebs_Fields& fieldsA) override;

  int64 memoryLimit() const override { return memoryLimitE; }
  void setMemoryLimit(int64 bytesA) override { memoryLimitE = bytesA; }
  // The smallest part of the records whose similarities must fit, else nothing is done.
  float minEfficiency() const override { return minCacheCoverageE; }
  void setMinEfficiency(float efficiencyA) override { minCacheCoverageE = efficiencyA; }
  float efficiency() const override { return 0; }

  int64 memoryLimitE = -1;  // in bytes; -1 for none
  float minCacheCoverageE = 0;
  ebs_RefTo<vcr_SimCache> cacheE;  // the skip rule; none without it

 protected:
  std::unique_ptr<vcr_Similarities> similarities(float thrA, const vcr_CueInfoBase& baseA,
                                                 const char* functionA) const override;
};
