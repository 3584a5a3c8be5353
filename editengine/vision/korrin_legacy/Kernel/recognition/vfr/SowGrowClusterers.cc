#include "recognition/vfr/SowGrowClusterers.h"

#include <numeric>

#include "cues/evc/CueCollection.h"

void vfr_SowGrowing::fields(ebs_Fields& fieldsA) {
  evc_Clusterer::fields(fieldsA);
  fieldsA.version(100, classId());
  fieldsA("sim thr =                   ", sowGrowE.simThrE);
  fieldsA("max sim thr =               ", sowGrowE.maxSimThrE);
  fieldsA("fuse thr =                  ", sowGrowE.fuseThrE);
  fieldsA("create clusters pairs cap = ", sowGrowE.createClustersPairsCapE);
  fieldsA("assign clusters pairs cap = ", sowGrowE.assignClustersPairsCapE);
}

int32 vfr_SowGrowing::createClusters(const ebs_ObjectCollection& cueArrA, const evc_Relator& relatorA,
                                     ebs_IntArr& idArrA, float thrA, int32 maxClusterSizeA) const {
  return sowGrowE.createClusters(classId().name(), cueArrA, relatorA, idArrA, thrA, maxClusterSizeA);
}

int32 vfr_SowGrowing::assignClusters(const ebs_ObjectCollection& cueArrA, const evc_Relator& relatorA,
                                     ebs_IntArr& idArrA, float thrA) const {
  return sowGrowE.assignClusters(classId().name(), cueArrA, relatorA, idArrA, thrA);
}

int32 vfr_SowGrowing::createClusterSubSet(const ebs_ObjectCollection& cueArrA, const evc_Relator& relatorA, int32 sizeA,
                                          ebs_IntArr& indexArrA) const {
  const int32 count = cueArrA.size();
  indexArrA.size(count);
  indexArrA.setIndexSequence();
  if (sizeA >= count) return count;
  if (sizeA < 1) {
    indexArrA.size(0);
    return 0;
  }
  const auto sim = [&](int32 aA, int32 bA) { return relatorA.sim(evc_cueIn(cueArrA, aA), evc_cueIn(cueArrA, bA)); };
  ebs_DoubleArr power(count);
  for (int32 i = 0; i < count; ++i) {
    for (int32 j = i + 1; j < count; ++j) {
      const double square = std::pow(double(sim(i, j)), 2);
      power[i] += square;
      power[j] += square;
    }
  }
  std::swap(indexArrA[0], indexArrA[power.maxIndex()]);
  // Of each cue that is not chosen, the greatest similarity to one that is.
  ebs_FloatArr maxSims(count);
  for (int32 chosen = 1; chosen < sizeA; ++chosen) {
    for (int32 i = chosen; i < count; ++i) {
      const float last = sim(indexArrA[chosen - 1], indexArrA[i]);
      maxSims[i] = chosen == 1 ? last : std::max(maxSims[i], last);
    }
    const double mean = std::accumulate(&maxSims[chosen], maxSims.end(), 0.0) / (count - chosen);
    const auto distance = [mean](float simA) { return std::fabs(simA - mean); };
    const float* const next = std::min_element(&maxSims[chosen], maxSims.end(),
                                               [&](float aA, float bA) { return distance(aA) < distance(bA); });
    const int32 position = int32(next - maxSims.begin());
    std::swap(indexArrA[chosen], indexArrA[position]);
    std::swap(maxSims[chosen], maxSims[position]);
  }
  indexArrA.size(sizeA);
  return sizeA;
}
