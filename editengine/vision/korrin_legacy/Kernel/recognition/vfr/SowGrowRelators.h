#pragma once

#include "recognition/vfr/ClusterRelators.h"
#include "recognition/vfr/SowGrow.h"

// Relators that group cues by themselves, from before there were clusterers. Programs may still create and write them,
// but reading one throws an ert_NotImplementedError that names the module to use instead.

// Works as a vfr_SowGrowClusterer and a vfr_StdClusterRelator do.
class vfr_AdvancedSowGrowRelator : public evc_Relator {
  ebs_CLASS(vfr_AdvancedSowGrowRelator);

  void fields(ebs_Fields& fieldsA) override;
  int32 createClusters(const ebs_ObjectCollection& cueArrA, const evc_Relator& relatorA, ebs_IntArr& idArrA, float thrA,
                       int32 maxClusterSizeA) const;
  int32 assignClusters(const ebs_ObjectCollection& cueArrA, const evc_Relator& relatorA, ebs_IntArr& idArrA,
                       float thrA) const;
  float compareClusters(const evc_Relator& relatorA, const ebs_ObjectCollection& cluster1A,
                        const ebs_ObjectCollection& cluster2A) const;
  float compareToCluster(const evc_Relator& relatorA, const evc_Cue& cueA, const ebs_ObjectCollection& clusterA) const;

  vfr_SowGrow sowGrowE;
  vfr_StdClusterRelator clusterRelatorE;
};

// Compares all cues with each other before it begins. What its functions take and return is described in SowGrow.h.
class vfr_SowGrowClusterRelator : public evc_Relator {
  ebs_CLASS(vfr_SowGrowClusterRelator);

  void fields(ebs_Fields& fieldsA) override;
  int32 createClusters(const ebs_ObjectCollection& cueArrA, const evc_Relator& relatorA, ebs_IntArr& idArrA, float thrA,
                       int32 maxClusterSizeA) const;
  int32 assignClusters(const ebs_ObjectCollection& cueArrA, const evc_Relator& relatorA, ebs_IntArr& idArrA,
                       float thrA) const;

  float minSowSimThrE = 0.7f;
  float maxSowSimThrE = 0.98f;
  float growSimThrE = 0.7f;
};
