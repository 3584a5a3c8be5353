/*
 * Provides the similarities that vcr_BaseClusterer works with, from rows computed beforehand or
 * worked out on request. similarities() fills the cache while it constructs the
 * CachedSimilarities, notes the bytes used, and hands the object over only if enough rows fitted.
 * The object keeps a reference to the records, so these must outlive it.
 */
#include "recognition/vcr/Clusterer.h"

namespace {

// Rows from a cache. The others are computed as the cache would, also when the records have got other clusters since.
class CachedSimilarities : public vcr_Similarities {
 public:
  CachedSimilarities(const vcr_SimCache& settingsA, float thrA, const vcr_CueInfoBase& baseA)
      : cacheE(settingsA), partnersE(settingsA.skipRuleE, baseA), thrE(thrA), baseE(baseA) {
    cacheE.create(thrA, baseA);
  }

  const vcr_SimCache& cache() const { return cacheE; }

  // A cached row comes back as it is, whatever wantedA says; the others are built in bufferA and
  // last until that is used again.
  const vcr_IdxSimArr& row(int32 recordA, const Wanted& wantedA, vcr_IdxSimArr& bufferA) const override {
    if (recordA < cacheE.cachedRows()) return cacheE.row(recordA);
    bufferA.size(0);
    partnersE.forEach(recordA, 0, baseE.size(), [&](int32 i) {
      if (i == recordA || !wantedA(i)) return;
      // The lower record goes first whichever row asks: 3 in row 7 and 7 in row 3 both compute the
      // pair (3, 7).
      const auto [first, second] = std::minmax(recordA, i);
      const float sim = vcr_CueInfo::sim(baseE[first], baseE[second], *baseE.relatorPtrE);
      if (sim > thrE) bufferA.append({i, sim});
    });
    return bufferA;
  }

 private:
  vcr_SimCache cacheE;
  const vcr_Partners partnersE;
  const float thrE;
  const vcr_CueInfoBase& baseE;
};

}  // namespace

void vcr_Clusterer::fields(ebs_Fields& fieldsA) {
  ebs_Object::fields(fieldsA);
  fieldsA.version(100, staticClassId());
  fieldsA.block([&] {
    fieldsA("min sim thr =        ", minSimThrE);
    fieldsA("max sim thr =        ", maxSimThrE);
    fieldsA("threads =            ", threadsE);
    fieldsA("memory limit =       ", memoryLimitE);
    fieldsA("min cache coverage = ", minCacheCoverageE);
    fieldsA("cache =              ", cacheE);
    fieldsA("fallback clusterer = ", fallbackClustererE);
  });
}

std::unique_ptr<vcr_Similarities> vcr_Clusterer::similarities(float thrA, const vcr_CueInfoBase& baseA,
                                                              const char* functionA) const {
  vcr_SimCache settings;
  if (cacheE) settings = *cacheE;
  settings.maxCacheBytesE = memoryLimitE;
  settings.skipRuleE.addFunction(functionA);
  auto sims = std::make_unique<CachedSimilarities>(settings, thrA, baseA);
  lastCacheBytesE = sims->cache().cacheBytes();
  // 50 cached rows of 200 give 0.25, too little for a minimum of 0.5. Without records the coverage
  // is 0, not a division by zero.
  const float coverage = float(sims->cache().cachedRows()) / float(std::max(baseA.size(), 1));
  if (coverage < minCacheCoverageE) return nullptr;
  return sims;
}
