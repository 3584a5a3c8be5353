#pragma once

#include "cues/evc/Clusterer.h"
#include "recognition/vcv/LogSizeMap.h"
#include "recognition/vfr/Enums.h"

// Makes one of the similarities of all pairs. Of too many pairs it takes some, always the same ones.
class vfr_StdClusterRelator : public evc_ClusterRelator {
  ebs_CLASS(vfr_StdClusterRelator);

  void fields(ebs_Fields& fieldsA) override;
  float compareClusters(const evc_Relator& relatorA, const ebs_ObjectCollection& cluster1A,
                        const ebs_ObjectCollection& cluster2A) const override;
  float compareToCluster(const evc_Relator& relatorA, const evc_Cue& cueA,
                         const ebs_ObjectCollection& clusterA) const override;

  int32 compareClustersPairsCapE = 10000;  // below 1 for all pairs
  vfr_SimNorm compareClustersNormE = vfr_SIM_NORM_RMS;
  vfr_SimNorm compareToClusterNormE = vfr_SIM_NORM_MAX;
};

// Corrects what another cluster relator finds for the size of the clusters. Settings that would lead out of 0 to 1 are
// refused by streams; without another relator it throws when it is used.
class vfr_SimMapClusterRelator : public evc_ClusterRelator {
  ebs_CLASS(vfr_SimMapClusterRelator);

  void fields(ebs_Fields& fieldsA) override;
  float compareClusters(const evc_Relator& relatorA, const ebs_ObjectCollection& cluster1A,
                        const ebs_ObjectCollection& cluster2A) const override;
  float compareToCluster(const evc_Relator& relatorA, const evc_Cue& cueA,
                         const ebs_ObjectCollection& clusterA) const override;

  ebs_RefTo<evc_ClusterRelator> clusterRelatorE;
  bool applyToCompareClustersE = false;
  bool applyToCompareToClusterE = false;
  vcv_LogSizeMap mapE;

 private:
  const evc_ClusterRelator& clusterRelator() const;
};
