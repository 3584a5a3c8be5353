#pragma once

#include "recognition/vcr/BaseClusterer.h"
#include "recognition/vcr/DistributedClustererJob.h"

// Groups cues by the matrix of all their similarities. That is a job, which a processor can split and run elsewhere;
// without one it is done here.
class vcr_DistributedClusterer : public vcr_BaseClusterer {
  ebs_CLASS(vcr_DistributedClusterer);

  void fields(ebs_Fields& fieldsA) override;

  float minEfficiency() const override { return 1; }
  float efficiency() const override { return 1; }
  bool acceptsProcessor() const override { return true; }
  // Stays the caller's; null for none.
  void setProcessor(ebs_Processor* processorPtrA) override { processorPtrE = processorPtrA; }

  // Computes the complete matrix. False when the processor did not.
  bool createCache(float thrA, const vcr_CueInfoBase& baseA, const ebs_String& functionNameA,
                   vcr_ClustererCache& cacheA) const;

  ebs_RefTo<vcr_ClustererCache> cacheE;  // kept for models that have one: jobs set all that it could

 protected:
  std::unique_ptr<vcr_Similarities> similarities(float thrA, const vcr_CueInfoBase& baseA,
                                                 const char* functionA) const override;
  bool usesTopList() const override { return true; }

 private:
  ebs_Processor* processorPtrE = nullptr;
};
