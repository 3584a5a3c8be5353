#pragma once

#include "cues/evc/Clusterer.h"
#include "recognition/vfr/SowGrow.h"

// What the clusterers below have in common.
class vfr_SowGrowing : public evc_Clusterer {
 public:
  void fields(ebs_Fields& fieldsA) override;

  using evc_Clusterer::assignClusters;
  using evc_Clusterer::createClusters;
  int32 createClusters(const ebs_ObjectCollection& cueArrA, const evc_Relator& relatorA, ebs_IntArr& idArrA,
                       float thrA = -1, int32 maxClusterSizeA = -1) const override;
  int32 assignClusters(const ebs_ObjectCollection& cueArrA, const evc_Relator& relatorA, ebs_IntArr& idArrA,
                       float thrA) const override;
  // The first is most like all others; each further one is as far from those before it as cues are on average.
  int32 createClusterSubSet(const ebs_ObjectCollection& cueArrA, const evc_Relator& relatorA, int32 sizeA,
                            ebs_IntArr& indexArrA) const override;

  vfr_SowGrow sowGrowE;
};

class vfr_SowGrowClusterer : public vfr_SowGrowing {
  ebs_CLASS(vfr_SowGrowClusterer);
};

// Keeps the faces of one picture apart. The relator must know the pictures' stamps.
class vfr_SowGrowStampClusterer : public vfr_SowGrowing {
  ebs_CLASS(vfr_SowGrowStampClusterer);

  vfr_SowGrowStampClusterer() { sowGrowE.separatesPicturesE = true; }
};
