#include "recognition/vcr/BaseClusterer.h"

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

// Joins each cluster to the one that is given for it, which is no later one, unless members of the two repel each
// other.
void joinClusters(vcr_CueInfoBase& baseA, const std::vector<int32>& targetsA) {
  std::vector<std::vector<int32>> records(targetsA.size());
  for (int32 i = 0; i < baseA.size(); ++i) {
    baseA[i].poolToClusterSimE = -1;  // all are members
    records[baseA[i].idE].push_back(i);
  }
  for (size_t id = 0; id < targetsA.size(); ++id) {
    const int32 target = targetsA[id];
    if (target == int32(id)) continue;
    const auto isRepelled = [&](int32 iA) { return baseA.isRepelled(target, iA); };
    if (std::any_of(records[id].begin(), records[id].end(), isRepelled)) continue;
    for (const int32 i : records[id]) baseA[i].idE = target;
  }
}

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

// Clusters whose densest records would be one cluster become one.
int32 vcr_BaseClusterer::mergeClusters(float thrA, vcr_CueInfoBase& baseA) const {
  {
    const auto sims = similarities(thrA, baseA, "mergeClusters");
    if (!sims) return -1;
    vcr_Growth(*sims, baseA, thrA, maxSimThrE, false).addDensities();
  }
  const int64 bytes = *lastCacheBytesE;

  std::vector<int32> records =
      densestRecords(baseA, "int32 vcr_Clusterer::mergeClusters( float thrA, vcr_CueInfoBase& cueInfoBaseA ) const");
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
  joinClusters(baseA, targets);
  return 0;
}
