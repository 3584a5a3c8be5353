#pragma once

#include "tracking/epi/Module.h"

// Gives the caller the landmarks that he knows: some of the face's nodes, or a layout of his own that is warped onto
// the face. They go into epi_TOOLKIT_GRAPH, their box into epi_TOOLKIT_BOUNDING_BOX.
class vfr_ToolkitGraphCreator : public epi_Module {
  ebs_CLASS(vfr_ToolkitGraphCreator);

  void fields(ebs_Fields& fieldsA) override;

  ebs_IntArr idArrE;                         // the first nodes of the result; the face's other nodes follow
  ebs_BitField groupMaskE;                   // only nodes that are in all of these groups count
  int32 maxNodesE = 3;                       // how many nodes the result has, if the face has them
  ebs_RefTo<egp_SpatialGraph> outGraphRefE;  // the layout, in place of all that

 protected:
  void inProcess() const override;

 private:
  egp_SpatialGraph extract(const egp_SpatialGraph& graphA) const;
};
