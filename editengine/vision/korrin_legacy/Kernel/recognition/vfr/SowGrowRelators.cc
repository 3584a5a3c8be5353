#include "recognition/vfr/SowGrowRelators.h"

#include "cues/evc/CueCollection.h"
#include "mathematics/ets/Matrices.h"
#include "recognition/vfr/ClusterIds.h"

namespace {

void refuseReading(const ebs_Fields& fieldsA, const char* classNameA, const char* moduleA) {
  if (!fieldsA.reading()) return;
  throw ert_NotImplementedError(
      "esm_InStream& %s::read( esm_InStream& inA ):\n%s is deprecated and can no longer be used.\n\nIf this error "
      "occurs while loading relator module %s, please switch\nto RELstd_102.",
      classNameA, classNameA, moduleA);
}

// The similarities of all pairs of these cues.
ets_FloatMat simMat(const ebs_ObjectCollection& cueArrA, const evc_Relator& relatorA, const ebs_IntArr& cuesA) {
  ets_FloatMat sims(cuesA.size(), cuesA.size());
  for (int32 i = 0; i < cuesA.size(); ++i) {
    sims[i][i] = 1;
    for (int32 j = i + 1; j < cuesA.size(); ++j) {
      sims[i][j] = sims[j][i] = relatorA.sim(evc_cueIn(cueArrA, cuesA[i]), evc_cueIn(cueArrA, cuesA[j]));
    }
  }
  return sims;
}

// The positions of the two cues most alike, one from each list; -1 when there are none.
struct ClosestPair {
  ClosestPair(const ets_FloatMat& simMatA, const ebs_IntArr& cues1A, const ebs_IntArr& cues2A) {
    for (int32 i = 0; i < cues1A.size(); ++i) {
      for (int32 j = 0; j < cues2A.size(); ++j) {
        const float sim = simMatA[cues1A[i]][cues2A[j]];
        if (!(sim > simE)) continue;
        position1E = i;
        position2E = j;
        simE = sim;
      }
    }
  }

  int32 position1E = -1;
  int32 position2E = -1;
  float simE = -1;
};

// Removes and returns an element. The last one takes its place.
int32 take(ebs_IntArr& arrA, int32 positionA) {
  const int32 taken = arrA[positionA], last = arrA.size() - 1;
  arrA[positionA] = arrA[last];
  arrA.size(last);
  return taken;
}

// The position of the cue with the most and closest neighbours among these; -1 when none has any.
int32 bestSeed(const ets_FloatMat& simMatA, const ebs_IntArr& cuesA, float simThrA, float maxSimThrA) {
  int32 best = -1;
  float bestScore = 0;
  for (int32 i = 0; i < cuesA.size(); ++i) {
    float score = 0;
    for (const int32 other : cuesA) {
      if (other != cuesA[i]) score += vfr_sowWeight(simMatA[cuesA[i]][other], simThrA, maxSimThrA);
    }
    if (!(score > bestScore)) continue;
    best = i;
    bestScore = score;
  }
  return best;
}

}  // namespace

void vfr_AdvancedSowGrowRelator::fields(ebs_Fields& fieldsA) {
  refuseReading(fieldsA, staticClassId().name(), "RELstd_101");
  evc_Relator::fields(fieldsA);
  fieldsA.version(100, staticClassId());
  fieldsA("sim thr =                    ", sowGrowE.simThrE);
  fieldsA("max sim thr =                ", sowGrowE.maxSimThrE);
  fieldsA("fuse thr =                   ", sowGrowE.fuseThrE);
  fieldsA("create clusters pairs cap =  ", sowGrowE.createClustersPairsCapE);
  fieldsA("assign clusters pairs cap =  ", sowGrowE.assignClustersPairsCapE);
  fieldsA("compare clusters pairs cap = ", clusterRelatorE.compareClustersPairsCapE);
  fieldsA("compare clusters norm =      ", clusterRelatorE.compareClustersNormE);
  fieldsA("compare to cluster norm =    ", clusterRelatorE.compareToClusterNormE);
}

int32 vfr_AdvancedSowGrowRelator::createClusters(const ebs_ObjectCollection& cueArrA, const evc_Relator& relatorA,
                                                 ebs_IntArr& idArrA, float thrA, int32 maxClusterSizeA) const {
  return sowGrowE.createClusters(staticClassId().name(), cueArrA, relatorA, idArrA, thrA, maxClusterSizeA);
}

int32 vfr_AdvancedSowGrowRelator::assignClusters(const ebs_ObjectCollection& cueArrA, const evc_Relator& relatorA,
                                                 ebs_IntArr& idArrA, float thrA) const {
  return sowGrowE.assignClusters(staticClassId().name(), cueArrA, relatorA, idArrA, thrA);
}

float vfr_AdvancedSowGrowRelator::compareClusters(const evc_Relator& relatorA, const ebs_ObjectCollection& cluster1A,
                                                  const ebs_ObjectCollection& cluster2A) const {
  return clusterRelatorE.compareClusters(relatorA, cluster1A, cluster2A);
}

float vfr_AdvancedSowGrowRelator::compareToCluster(const evc_Relator& relatorA, const evc_Cue& cueA,
                                                   const ebs_ObjectCollection& clusterA) const {
  return clusterRelatorE.compareToCluster(relatorA, cueA, clusterA);
}

void vfr_SowGrowClusterRelator::fields(ebs_Fields& fieldsA) {
  refuseReading(fieldsA, staticClassId().name(), "RELstd_100");
  evc_Relator::fields(fieldsA);
  fieldsA.version(100, staticClassId());
  fieldsA("min sow sim thr = ", minSowSimThrE);
  fieldsA("max sow sim thr = ", maxSowSimThrE);
  fieldsA("grow sim thr =    ", growSimThrE);
}

int32 vfr_SowGrowClusterRelator::createClusters(const ebs_ObjectCollection& cueArrA, const evc_Relator& relatorA,
                                                ebs_IntArr& idArrA, float thrA, int32 maxClusterSizeA) const {
  vfr_NewClusters clusters(staticClassId().name(), cueArrA, idArrA);
  const ebs_IntArr& cues = clusters.freeCues();
  const ets_FloatMat sims = simMat(cueArrA, relatorA, cues);
  const float sowThr = thrA >= 0 ? thrA : minSowSimThrE, growThr = thrA >= 0 ? thrA : growSimThrE;

  ebs_IntArr rest(cues.size()), members, ids;
  rest.setIndexSequence();
  ebs_IntArr candidates = rest;
  for (int32 best; (best = bestSeed(sims, candidates, sowThr, maxSowSimThrE)) >= 0;) {
    const int32 seed = candidates[best];
    take(rest, rest.index(seed));
    ids.append(members.size());
    members.append(seed);
    for (int32 i = candidates.size() - 1; i >= 0; --i) {
      if (candidates[i] == seed || sims[seed][candidates[i]] > sowThr) take(candidates, i);
    }
  }
  for (;;) {
    const ClosestPair pair(sims, members, rest);
    if (pair.position1E < 0 || !(pair.simE > growThr)) break;
    ids.append(ids[pair.position1E]);
    members.append(take(rest, pair.position2E));
  }
  for (int32& id : ids) {
    if (ids.count(id) == 1) id = -1;
  }
  clusters.add(ebs_IntArr().select(cues, members), ids, maxClusterSizeA);
  return clusters.count();
}

int32 vfr_SowGrowClusterRelator::assignClusters(const ebs_ObjectCollection& cueArrA, const evc_Relator& relatorA,
                                                ebs_IntArr& idArrA, float thrA) const {
  vfr_checkIds(
      "int32 vfr_SowGrowClusterRelator::assignClusters( const ebs_ObjectCollection& cueArrA, const evc_Relator& "
      "relatorA, ebs_IntArr& idArrA, float thrA ) const",
      cueArrA, idArrA);
  const float thr = thrA >= 0 ? thrA : growSimThrE;
  ebs_IntArr free(cueArrA.size()), members;
  free.setIndexSequence();
  const ets_FloatMat sims = simMat(cueArrA, relatorA, free);
  for (int32 i = free.size() - 1; i >= 0; --i) {
    if (idArrA[i] >= 0) members.append(take(free, i));
  }
  for (int32 assigned = 0;; ++assigned) {
    const ClosestPair pair(sims, free, members);
    if (pair.position1E < 0 || pair.simE < thr) return assigned;
    const int32 cue = take(free, pair.position1E);
    idArrA[cue] = idArrA[members[pair.position2E]];
    members.append(cue);
  }
}
