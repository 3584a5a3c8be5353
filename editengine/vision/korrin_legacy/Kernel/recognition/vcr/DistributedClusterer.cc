#include "recognition/vcr/DistributedClusterer.h"

namespace {

class MatrixSimilarities : public vcr_Similarities {
 public:
  const vcr_IdxSimArr& row(int32 recordA, const Wanted&, vcr_IdxSimArr&) const override { return matrixE.row(recordA); }

  vcr_ClustererCache matrixE;
};

}  // namespace

void vcr_DistributedClusterer::fields(ebs_Fields& fieldsA) {
  ebs_Object::fields(fieldsA);
  fieldsA.version(100, staticClassId());
  fieldsA.block([&] {
    fieldsA("min sim thr =        ", minSimThrE);
    fieldsA("max sim thr =        ", maxSimThrE);
    fieldsA("threads =            ", threadsE);
    fieldsA("cache =              ", cacheE);
    fieldsA("fallback clusterer = ", fallbackClustererE);
  });
}

bool vcr_DistributedClusterer::createCache(float thrA, const vcr_CueInfoBase& baseA, const ebs_String& functionNameA,
                                           vcr_ClustererCache& cacheA) const {
  constexpr char kSignature[] =
      "bool vcr_DistributedClusterer::createCache( float thrA, const vcr_CueInfoBase& cueInfoBaseA, const ebs_String& "
      "cacheFunctionA, vcr_ClustererCache& cacheA ) const";
  const vcr_DistributedClustererJob job(thrA, baseA, functionNameA, threadsE);
  vcr_DistributedClustererJobResult result;
  result.cacheE.clear(baseA.size());
  if (!processorPtrE) {
    job.run(result);
  } else if (!processorPtrE->process(job, result)) {
    return false;
  }
  result.checkJob(job.jobId(), functionNameA, kSignature);
  if (!result.cacheE.isComplete() || result.cacheE.rows() != baseA.size()) {
    throw ert_Error("%s:\ncache is incomplete", kSignature);
  }
  result.cacheE.symmetrize();
  lastCacheBytesE = int64(sizeof(vcr_IdxSim)) * result.cacheE.cachedValues();
  cacheA.clear();
  cacheA.mergeFrom(result.cacheE);
  return true;
}

std::unique_ptr<vcr_Similarities> vcr_DistributedClusterer::similarities(float thrA, const vcr_CueInfoBase& baseA,
                                                                         const char* functionA) const {
  auto sims = std::make_unique<MatrixSimilarities>();
  if (!createCache(thrA, baseA, functionA, sims->matrixE)) return nullptr;
  return sims;
}
