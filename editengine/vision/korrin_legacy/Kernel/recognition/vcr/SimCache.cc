#include "recognition/vcr/SimCache.h"

bool vcr_SkipRule::addFunction(const ebs_String& nameA) {
  if (nameA == "assignClusters") {
    bothClusteredE = true;
  } else if (nameA == "mergeClusters") {
    unequalIdE = true;
  } else {
    return nameA == "createClusters";
  }
  return true;
}

vcr_Partners::vcr_Partners(const vcr_SkipRule& ruleA, const vcr_CueInfoBase& baseA) : ruleE(ruleA) {
  byIdE[-1];
  for (int32 i = 0; i < baseA.size(); ++i) {
    idsE.push_back(baseA[i].idE);
    allE.push_back(i);
    byIdE[baseA[i].idE].push_back(i);
  }
}

std::span<const int32> vcr_Partners::candidates(int32 idA, int32 firstA, int32 endA) const {
  const std::vector<int32>& records = ruleE.unequalIdE                    ? byIdE.at(idA)
                                      : ruleE.bothClusteredE && idA != -1 ? byIdE.at(-1)
                                                                          : allE;
  const auto place = [&](int32 recordA) { return std::lower_bound(records.begin(), records.end(), recordA); };
  return {place(firstA), place(endA)};
}

void vcr_SimCache::fields(ebs_Fields& fieldsA) {
  ebs_Object::fields(fieldsA);
  fieldsA.version(100, staticClassId());
  fieldsA.block([&] {
    fieldsA("max cache bytes =       ", maxCacheBytesE);
    fieldsA("skip both clustered =   ", skipRuleE.bothClusteredE);
    fieldsA("skip equal cluster id = ", skipRuleE.equalIdE);
    fieldsA("skip unequal cluster id = ", skipRuleE.unequalIdE);
  });
}

void vcr_SimCache::free() {
  rowsE.reset();
  bytesE.reset();
}

void vcr_SimCache::create(float thrA, const vcr_CueInfoBase& baseA) {
  free();
  const int32 size = baseA.size();
  std::vector<int32> earlier(size);  // how many rows before its own list a record
  std::vector<vcr_IdxSim> found;
  const vcr_Partners partners(skipRuleE, baseA);
  for (int32 i = 0; i < size; ++i) {
    found.clear();
    partners.forEach(i, i + 1, size, [&](int32 j) {
      const float sim = vcr_CueInfo::sim(baseA[i], baseA[j], *baseA.relatorPtrE);
      if (!(sim > thrA)) return;
      found.push_back({j, sim});
      ++earlier[j];
    });
    // A row begins with room for the earlier records that list this one.
    vcr_IdxSimArr& row = rowsE->append();
    row.size(earlier[i] + int32(found.size()));
    std::copy(found.begin(), found.end(), row.begin() + earlier[i]);
    *bytesE += int64(sizeof(vcr_IdxSim)) * row.size();
    if (maxCacheBytesE != -1 && maxCacheBytesE < *bytesE) break;
  }

  std::vector<int32> next(cachedRows());
  for (int32 i = 0; i < cachedRows(); ++i) {
    const vcr_IdxSimArr& row = (*rowsE)[i];
    for (int32 k = earlier[i]; k < row.size() && row[k].idxE < cachedRows(); ++k) {
      const int32 j = row[k].idxE;
      (*rowsE)[j][next[j]++] = {i, row[k].simE};
    }
  }
}
