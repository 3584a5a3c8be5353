#include "recognition/vcr/BaseClusterer.h"

#include <unordered_map>

namespace {

// Prepares what the caller gets, and the records.
void begin(const evc_Relator& relatorA, evc_CueInfoArr& infosA, vcr_IdInclusionMode modeA, vcr_CueInfoBase& baseA) {
  for (evc_CueInfo& info : infosA) {
    info.outClusterIdE = info.inClusterIdE;
    info.outConfidenceE = info.inClusterIdE != 0 ? 1 : 0;
  }
  baseA.relatorPtrE = &relatorA;
  baseA.create(infosA, modeA);
}

// Gives the caller the clusters under the ids that they had.
void finish(const vcr_CueInfoBase& baseA, evc_CueInfoArr& infosA) {
  ebs_Int64Arr ids;
  baseA.idMap(ids);
  baseA.testIdMap(ids);
  for (const vcr_CueInfo& info : baseA) {
    infosA[info.sourceIndexE].outClusterIdE = info.idE < 0 ? 0 : ids[info.idE];
    infosA[info.sourceIndexE].outConfidenceE = info.confidenceE;
  }
}

// By cluster: the record in its densest place.
std::vector<int32> densestRecords(const vcr_CueInfoBase& baseA, const char* signatureA) {
  std::vector<int32> records(baseA.maxId() + 1, -1);
  for (int32 i = 0; i < baseA.size(); ++i) {
    int32& record = records[baseA[i].idE];
    if (record < 0 || baseA[i].densityE > baseA[record].densityE) record = i;
  }
  if (std::count(records.begin(), records.end(), -1) > 0) throw ert_Error("%s:\nindexing failure", signatureA);
  return records;
}

// Joins clusters, unless members of the two repel each other.
class Joiner {
 public:
  explicit Joiner(vcr_CueInfoBase& baseA) : baseE(baseA), recordsE(baseA.maxId() + 1) {
    for (int32 i = 0; i < baseA.size(); ++i) {
      baseA[i].poolToClusterSimE = -1;  // all are members
      recordsE[baseA[i].idE].push_back(i);
    }
  }

  // The clusters of two records, under the smaller id.
  void join(int32 record1A, int32 record2A) {
    const auto [target, id] = std::minmax({baseE[record1A].idE, baseE[record2A].idE});
    std::vector<int32>& records = recordsE[id];
    const auto isRepelled = [&, target = target](int32 iA) { return baseE.isRepelled(target, iA); };
    if (target == id || std::any_of(records.begin(), records.end(), isRepelled)) return;
    for (const int32 i : records) baseE[i].idE = target;
    recordsE[target].insert(recordsE[target].end(), records.begin(), records.end());
    records.clear();
  }

  // Those whose records attract each other.
  void joinAttracted() {
    std::unordered_map<int32, int32> firstOf;
    for (int32 i = 0; i < baseE.size(); ++i) {
      if (baseE[i].attractIdE != -1) join(firstOf.try_emplace(baseE[i].attractIdE, i).first->second, i);
    }
  }

 private:
  vcr_CueInfoBase& baseE;
  std::vector<std::vector<int32>> recordsE;  // by cluster
};

}  // namespace

int32 vcr_BaseClusterer::createClusters(const evc_Relator& relatorA, float thrA, evc_CueInfoArr& cueInfoArrA) const {
  vcr_CueInfoBase base;
  begin(relatorA, cueInfoArrA, vcr_UNCLUSTERED, base);
  if (base.size() == 0) return 0;
  const int32 count = createClusters(threshold(thrA), base);
  if (count < 0) return -1;
  const int64 firstId = base.firstFreeId(base.maxId());
  for (const vcr_CueInfo& info : base) {
    cueInfoArrA[info.sourceIndexE].outClusterIdE = info.idE < 0 ? 0 : firstId + info.idE;
    cueInfoArrA[info.sourceIndexE].outConfidenceE = info.confidenceE;
  }
  return count;
}

int32 vcr_BaseClusterer::assignClusters(const evc_Relator& relatorA, float thrA, evc_CueInfoArr& cueInfoArrA) const {
  vcr_CueInfoBase base;
  begin(relatorA, cueInfoArrA, vcr_ALL, base);
  if (base.srcIdFrqE.size() == 0) return 0;
  const float thr = threshold(thrA);
  const auto sims = similarities(thr, base, "assignClusters");
  if (!sims) return -1;
  vcr_Growth(*sims, base, thr, maxSimThrE, usesTopList()).assignClusters();
  finish(base, cueInfoArrA);
  return cueInfoArrA.countNewlyAssigned();
}

int32 vcr_BaseClusterer::mergeClusters(const evc_Relator& relatorA, float thrA, evc_CueInfoArr& cueInfoArrA) const {
  vcr_CueInfoBase base;
  begin(relatorA, cueInfoArrA, vcr_CLUSTERED, base);
  if (base.size() == 0) return 0;
  const int32 before = base.clusterCount();
  if (mergeClusters(threshold(thrA), base) < 0) return -1;
  finish(base, cueInfoArrA);
  return before - base.clusterCount();
}

int32 vcr_BaseClusterer::createClusterSubSet(const ebs_ObjectCollection& cueArrA, const evc_Relator& relatorA,
                                             int32 sizeA, ebs_IntArr& indexArrA) const {
  if (!fallbackClustererE) {
    throw ert_Error(
        "int32 %s::createClusterSubSet( .... ) const:\nNo fallback clusterer was defined. Function is not available "
        "with this clusterer module.",
        classId().name());
  }
  return fallbackClustererE->createClusterSubSet(cueArrA, relatorA, sizeA, indexArrA);
}

int32 vcr_BaseClusterer::createClusters(float thrA, vcr_CueInfoBase& baseA) const {
  const auto sims = similarities(thrA, baseA, "createClusters");
  return sims ? vcr_Growth(*sims, baseA, thrA, maxSimThrE, usesTopList()).createClusters() : -1;
}

// Clusters become one when their densest records would, or when any of their records attract each other.
int32 vcr_BaseClusterer::mergeClusters(float thrA, vcr_CueInfoBase& baseA) const {
  {
    const auto sims = similarities(thrA, baseA, "mergeClusters");
    if (!sims) return -1;
    vcr_Growth(*sims, baseA, thrA, maxSimThrE, false).addDensities();
  }
  const int64 bytes = *lastCacheBytesE;

  const std::vector<int32> densest =
      densestRecords(baseA, "int32 vcr_Clusterer::mergeClusters( float thrA, vcr_CueInfoBase& cueInfoBaseA ) const");
  std::vector<int32> records = densest;
  std::sort(records.begin(), records.end());
  vcr_CueInfoBase deputies;
  deputies.relatorPtrE = baseA.relatorPtrE;
  for (const int32 i : records) {
    vcr_CueInfo& deputy = deputies.append();
    deputy = baseA[i];
    deputy.resetState();
    deputy.idE = -1;
  }
  const int32 clusters = createClusters(thrA, deputies);
  lastCacheBytesE = std::max(bytes, *lastCacheBytesE);
  if (clusters < 0) return -1;

  // The smallest id of the clusters that become one.
  std::vector<int32> smallest(clusters, baseA.maxId()), targets(records.size());
  for (int32 i = 0; i < deputies.size(); ++i) {
    if (deputies[i].idE >= 0) smallest[deputies[i].idE] = std::min(smallest[deputies[i].idE], baseA[records[i]].idE);
  }
  for (int32 i = 0; i < deputies.size(); ++i) {
    const int32 id = baseA[records[i]].idE;
    targets[id] = deputies[i].idE < 0 ? id : smallest[deputies[i].idE];
  }
  Joiner joiner(baseA);
  joiner.joinAttracted();
  for (size_t id = 0; id < targets.size(); ++id) joiner.join(densest[targets[id]], densest[id]);
  return 0;
}
