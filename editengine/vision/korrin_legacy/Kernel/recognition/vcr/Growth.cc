#include "recognition/vcr/Growth.h"

namespace {

constexpr float kMinDensity = 0.0001f;  // what is left of less comes from rounding
constexpr int32 kTopListSize = 64;

}  // namespace

vcr_Growth::vcr_Growth(const vcr_Similarities& similaritiesA, vcr_CueInfoBase& baseA, float thrA, float maxSimThrA,
                       bool topListA)
    : similaritiesE(similaritiesA),
      baseE(baseA),
      thrE(thrA),
      maxSimThrE(maxSimThrA),
      topListE(topListA && !baseA.hasRepelIds()),
      openE(baseA.size()) {}

float vcr_Growth::weight(float simA) const {
  if (simA <= thrE) return 0;
  if (simA > 1) return 1;
  const double factor = simA > maxSimThrE ? std::max(1 - double(simA), 0.01) : 1;
  return float((double(simA) - thrE) * factor);
}

void vcr_Growth::addDensities() {
  const auto add = [&](int32 recordA, int32 otherA, float simA) {
    vcr_CueInfo& record = baseE[recordA];
    record.densityE += weight(simA);
    if (simA <= record.bestSimE) return;
    record.bestSimE = simA;
    record.bestIdxE = otherA;
  };
  vcr_IdxSimArr buffer;
  for (int32 i = 0; i < baseE.size(); ++i) {
    for (const auto& [j, sim] : similaritiesE.row(
             i, [i](int32 jA) { return jA > i; }, buffer)) {
      if (j < i) continue;  // counted in the other's row
      add(i, j, sim);
      add(j, i, sim);
    }
  }
}

int32 vcr_Growth::createClusters() {
  addDensities();
  for (int32 i = 0; i < baseE.size(); ++i) {
    if (baseE[i].densityE <= 0) continue;
    orderE.append(i);
    openE[i] = true;
  }
  grow(plantSeeds());
  joinBestNeighbours();
  return renumber();
}

// The place, from one on, of the record with the greatest value; the first of equal ones.
int32 vcr_Growth::greatest(int32 fromA, float vcr_CueInfo::*valueA) const {
  return int32(std::max_element(orderE.begin() + fromA, orderE.end(),
                                [&](int32 aA, int32 bA) { return baseE[aA].*valueA < baseE[bA].*valueA; }) -
               orderE.begin());
}

int32 vcr_Growth::plantSeeds() {
  int32 seeds = 0;
  for (; seeds < orderE.size(); ++seeds) {
    const int32 next = greatest(seeds, &vcr_CueInfo::densityE);
    if (baseE[orderE[next]].densityE <= kMinDensity) break;
    std::swap(orderE[seeds], orderE[next]);
    plantSeed(orderE[seeds], seeds);
  }
  return seeds;
}

void vcr_Growth::plantSeed(int32 seedA, int32 idA) {
  baseE[seedA].idE = idA;
  baseE[seedA].confidenceE = 1;
  baseE[seedA].densityE = 0;
  confirm(seedA);
  vcr_IdxSimArr buffer;
  for (const auto& [i, sim] : similaritiesE.row(
           seedA, [&](int32 iA) { return openE[iA]; }, buffer)) {
    if (sim > baseE[i].poolToClusterSimE) attach(i, seedA, sim);
    if (baseE[i].densityE > kMinDensity) removeDensity(i);
  }
}

// What is near a seed begins no cluster, and makes no other record do so.
void vcr_Growth::removeDensity(int32 recordA) {
  baseE[recordA].densityE = 0;
  const auto isDense = [&](int32 iA) { return baseE[iA].densityE != 0; };
  vcr_IdxSimArr buffer;
  for (const auto& [i, sim] : similaritiesE.row(recordA, isDense, buffer)) {
    if (isDense(i)) baseE[i].densityE -= weight(sim);
  }
}

void vcr_Growth::grow(int32 membersA) {
  if (topListE) {
    growByTopList();
  } else {
    growInOrder(membersA);
  }
  for (const int32 i : orderE) {
    if (openE[i]) baseE[i].idE = -1;
  }
}

void vcr_Growth::growInOrder(int32 membersA) {
  for (int32 members = membersA; members < orderE.size(); ++members) {
    const int32 next = greatest(members, &vcr_CueInfo::poolToClusterSimE);
    const int32 record = orderE[next];
    if (baseE[record].poolToClusterSimE < thrE) return;
    // Behind the last member of its cluster.
    std::swap(orderE[next], orderE[members]);
    int32 place = members;
    while (place > 0 && baseE[orderE[place - 1]].idE != baseE[record].idE) --place;
    std::rotate(orderE.begin() + place, orderE.begin() + members, orderE.begin() + members + 1);
    join(record);
  }
}

void vcr_Growth::growByTopList() {
  for (;;) {
    if (bestOpenE.size() == 0) {
      for (const int32 i : orderE) {
        const float sim = baseE[i].poolToClusterSimE;
        if (openE[i] && sim >= thrE) bestOpenE.insertTopN({i, sim}, kTopListSize);
      }
    }
    if (bestOpenE.size() == 0) return;
    join(bestOpenE.pop().idxE);
  }
}

// Makes a record a member of the cluster that it is attached to, and attaches others to it.
void vcr_Growth::join(int32 recordA) {
  confirm(recordA);
  expelRepelled(recordA);
  const int32 id = baseE[recordA].idE;
  const auto isOpen = [&](int32 iA) { return openE[iA]; };
  vcr_IdxSimArr buffer;
  for (const auto& [i, sim] : similaritiesE.row(recordA, isOpen, buffer)) {
    if (!openE[i] || sim <= baseE[i].poolToClusterSimE) continue;
    if (baseE[i].idE == id || !baseE.isRepelled(id, i)) attach(i, recordA, sim);
  }
}

void vcr_Growth::confirm(int32 recordA) {
  baseE[recordA].poolToClusterSimE = -1;
  openE[recordA] = false;
}

// Has the records that are attached to a new member's cluster, and that it repels, look for another one.
void vcr_Growth::expelRepelled(int32 memberA) {
  int32 first, count;
  if (!baseE.repelRange(memberA, first, count)) return;
  for (int32 i = first; i < first + count; ++i) {
    vcr_CueInfo& info = baseE[i];
    if (info.isMember() || info.idE != baseE[memberA].idE || !vcr_CueInfo::repels(baseE[memberA], info)) continue;
    info.idE = -1;
    info.poolToClusterSimE = info.confidenceE = 0;
    attachToBest(i);
  }
}

void vcr_Growth::attach(int32 recordA, int32 memberA, float simA) {
  vcr_CueInfo& record = baseE[recordA];
  record.poolToClusterSimE = simA;
  record.confidenceE = baseE[memberA].confidenceE * std::min(simA, 1.f);
  record.idE = baseE[memberA].idE;
  bestOpenE.updateTopN({recordA, simA}, kTopListSize);
}

void vcr_Growth::attachToBest(int32 recordA) {
  const auto isMember = [&](int32 iA) { return baseE[iA].isMember(); };
  vcr_IdxSimArr buffer;
  for (const auto& [i, sim] : similaritiesE.row(recordA, isMember, buffer)) {
    if (!isMember(i) || sim <= baseE[recordA].poolToClusterSimE) continue;
    if (!baseE.isRepelled(baseE[i].idE, recordA)) attach(recordA, i, sim);
  }
}

void vcr_Growth::assignClusters() {
  ebs_IntArr ids(baseE.size());
  for (int32 i = 0; i < ids.size(); ++i) ids[i] = baseE[i].idE;
  orderE = ebs_sortIndex(ids, ebs_DESCEND);
  const int32 members = ids.size() - ids.count(-1);
  for (int32 i = 0; i < members; ++i) {
    baseE[orderE[i]].confidenceE = 1;
    confirm(orderE[i]);
  }
  for (int32 i = members; i < orderE.size(); ++i) {
    openE[orderE[i]] = true;
    attachToBest(orderE[i]);
  }
  grow(members);
}

// Records go to the cluster of their best neighbour, the closest pairs first.
void vcr_Growth::joinBestNeighbours() {
  ebs_FloatArr sims(orderE.size());
  for (int32 i = 0; i < sims.size(); ++i) sims[i] = baseE[orderE[i]].bestSimE;
  for (const int32 place : ebs_sortIndex(sims, ebs_DESCEND)) {
    const int32 i = orderE[place];
    vcr_CueInfo& info = baseE[i];
    const int32 id = info.bestIdxE < 0 ? -1 : baseE[info.bestIdxE].idE;
    if (id < 0 || id == info.idE || baseE.isRepelled(id, i)) continue;
    info.idE = id;
    info.confidenceE *= std::min(info.bestSimE, 1.f);
    confirm(i);  // so that it repels those that come after it
  }
}

// Numbers the clusters without gaps. One record alone is none.
int32 vcr_Growth::renumber() {
  std::vector<int32> sizes(baseE.maxId() + 1), ids(sizes.size(), -1);
  for (const vcr_CueInfo& info : baseE) {
    if (info.idE >= 0) ++sizes[info.idE];
  }
  int32 clusters = 0;
  for (size_t id = 0; id < ids.size(); ++id) {
    if (sizes[id] > 1) ids[id] = clusters++;
  }
  for (vcr_CueInfo& info : baseE) {
    info.idE = info.idE < 0 ? -1 : ids[info.idE];
    if (info.idE < 0) info.confidenceE = 0;
  }
  return clusters;
}
