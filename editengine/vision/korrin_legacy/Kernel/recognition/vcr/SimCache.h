#pragma once

#include <span>
#include <unordered_map>
#include <vector>

#include "foundation/ert/Scratch.h"
#include "recognition/vcr/CueInfo.h"
#include "recognition/vcr/IdxSimArr.h"

// The pairs of records that need no comparison, by the clusters to which they belong.
struct vcr_SkipRule {
  bool skips(int32 id1A, int32 id2A) const {
    return (equalIdE && id1A == id2A) || (unequalIdE && id1A != id2A) || (bothClusteredE && id1A != -1 && id2A != -1);
  }
  // Also skips what "createClusters", "assignClusters" or "mergeClusters" does not look at; false for another name.
  bool addFunction(const ebs_String& nameA);

  bool bothClusteredE = false;
  bool equalIdE = false;
  bool unequalIdE = false;
};

// The records of one run by their clusters. When a few pictures come to a big album, a rule skips nearly all pairs: too
// many to look at each.
class vcr_Partners {
 public:
  vcr_Partners(const vcr_SkipRule& ruleA, const vcr_CueInfoBase& baseA);

  // Calls functionA( record ) for all records, from one on and before another one, whose pair with recordA the rule
  // does not skip; in ascending order. What counts are the clusters that the records had at the beginning.
  template <class Function>
  void forEach(int32 recordA, int32 firstA, int32 endA, Function functionA) const {
    for (const int32 i : candidates(idsE[recordA], firstA, endA)) {
      if (!ruleE.skips(idsE[recordA], idsE[i])) functionA(i);
    }
  }

 private:
  // Those that the rule does not skip for a record of this cluster, and perhaps some others.
  std::span<const int32> candidates(int32 idA, int32 firstA, int32 endA) const;

  const vcr_SkipRule ruleE;
  std::vector<int32> idsE;  // by record
  std::vector<int32> allE;
  std::unordered_map<int32, std::vector<int32>> byIdE;
};

// The similarities above a threshold among the records of one run: row by row from the first record on, until they need
// more memory than they may.
class vcr_SimCache : public ebs_Object {
  ebs_CLASS(vcr_SimCache);

  void fields(ebs_Fields& fieldsA) override;
  void free() override;

  void create(float thrA, const vcr_CueInfoBase& baseA);
  // The last row may go beyond the limit.
  int32 cachedRows() const { return rowsE->size(); }
  int64 cacheBytes() const { return *bytesE; }
  // All records that are similar to one of a cached row, in ascending order.
  const vcr_IdxSimArr& row(int32 recordA) const { return (*rowsE)[recordA]; }

  int64 maxCacheBytesE = -1;  // -1 for any number
  vcr_SkipRule skipRuleE;

 private:
  ert_Scratch<ert_TmplArr<vcr_IdxSimArr>> rowsE;
  ert_Scratch<int64> bytesE;
};
