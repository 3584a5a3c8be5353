#include "recognition/vfr/ClusterRelators.h"

#include "cues/evc/CueCollection.h"

namespace {

constexpr char kCheckConsistency[] = "void vfr_SimMapClusterRelator::checkConsistency() const";

class SimNormer {
 public:
  void add(float simA) {
    sumE += simA;
    squareSumE += double(simA) * simA;
    maxE = std::max(maxE, double(simA));
    ++countE;
  }
  float result(vfr_SimNorm simNormA) const {
    if (countE == 0) return 0;
    switch (simNormA) {
      case vfr_SIM_NORM_MAX:
        return float(maxE);
      case vfr_SIM_NORM_AVG:
        return float(sumE / double(countE));
      case vfr_SIM_NORM_RMS:
        return float(std::sqrt(squareSumE / double(countE)));
    }
    return 0;
  }

 private:
  double sumE = 0;
  double squareSumE = 0;
  double maxE = 0;
  int64 countE = 0;
};

}  // namespace

void vfr_StdClusterRelator::fields(ebs_Fields& fieldsA) {
  evc_ClusterRelator::fields(fieldsA);
  fieldsA.version(100, staticClassId());
  fieldsA("compare clusters pairs cap = ", compareClustersPairsCapE);
  fieldsA("compare clusters norm =      ", compareClustersNormE);
  fieldsA("compare to cluster norm =    ", compareToClusterNormE);
}

float vfr_StdClusterRelator::compareClusters(const evc_Relator& relatorA, const ebs_ObjectCollection& cluster1A,
                                             const ebs_ObjectCollection& cluster2A) const {
  const int64 size1 = cluster1A.size(), size2 = cluster2A.size(), pairs = size1 * size2;
  SimNormer normer;
  const auto add = [&](int64 index1A, int64 index2A) {
    normer.add(relatorA.sim(evc_cueIn(cluster1A, int32(index1A)), evc_cueIn(cluster2A, int32(index2A))));
  };
  if (compareClustersPairsCapE < 1 || pairs < compareClustersPairsCapE) {
    for (int64 i = 0; i < pairs; ++i) add(i / size2, i % size2);
  } else {
    uint32 random = 0;
    const auto randomIndex = [&random](int64 sizeA) {
      random = ebs_randomInt(random);
      return sizeA * random / INT32_MAX;
    };
    for (int32 i = 0; i < compareClustersPairsCapE; ++i) {
      const int64 index1 = randomIndex(size1);
      add(index1, randomIndex(size2));
    }
  }
  return normer.result(compareClustersNormE);
}

float vfr_StdClusterRelator::compareToCluster(const evc_Relator& relatorA, const evc_Cue& cueA,
                                              const ebs_ObjectCollection& clusterA) const {
  SimNormer normer;
  for (int32 i = 0; i < clusterA.size(); ++i) normer.add(relatorA.sim(cueA, evc_cueIn(clusterA, i)));
  return normer.result(compareToClusterNormE);
}

void vfr_SimMapClusterRelator::fields(ebs_Fields& fieldsA) {
  if (fieldsA.writing()) mapE.checkConsistency(kCheckConsistency);
  evc_ClusterRelator::fields(fieldsA);
  fieldsA.version(100, staticClassId());
  fieldsA("cluster relator =           ", clusterRelatorE);
  fieldsA("apply to compareClusters =  ", applyToCompareClustersE);
  fieldsA("apply to compareToCluster = ", applyToCompareToClusterE);
  fieldsA("cluster size cap =          ", mapE.clusterSizeCapE);
  fieldsA("a =     ", mapE.aE);
  fieldsA("b =     ", mapE.bE);
  fieldsA("t min = ", mapE.tMinE);
  fieldsA("t max = ", mapE.tMaxE);
  if (fieldsA.reading()) mapE.checkConsistency(kCheckConsistency);
}

const evc_ClusterRelator& vfr_SimMapClusterRelator::clusterRelator() const {
  if (!clusterRelatorE) throw ert_Error("%s:\nmissing or incorrect clusterRelatorE", kCheckConsistency);
  return *clusterRelatorE;
}

float vfr_SimMapClusterRelator::compareClusters(const evc_Relator& relatorA, const ebs_ObjectCollection& cluster1A,
                                                const ebs_ObjectCollection& cluster2A) const {
  const float sim = clusterRelator().compareClusters(relatorA, cluster1A, cluster2A);
  return applyToCompareClustersE ? mapE.map(sim, double(cluster1A.size()) * cluster2A.size()) : sim;
}

float vfr_SimMapClusterRelator::compareToCluster(const evc_Relator& relatorA, const evc_Cue& cueA,
                                                 const ebs_ObjectCollection& clusterA) const {
  const float sim = clusterRelator().compareToCluster(relatorA, cueA, clusterA);
  return applyToCompareToClusterE ? mapE.map(sim, clusterA.size()) : sim;
}
