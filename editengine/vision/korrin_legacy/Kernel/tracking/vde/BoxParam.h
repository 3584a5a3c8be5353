#pragma once

#include "mathematics/egp/SpatialGraph.h"

// How the box of a face follows from its landmarks: its size from their mean distance to their centre, its position
// from the centre. Texts may give the fields between braces.
class vde_BoxParam : public ebs_Object {
  ebs_CLASS(vde_BoxParam);

  void fields(ebs_Fields& fieldsA) override;

  // Of a graph without nodes, the empty rectangle at 0.
  ets_FloatRect box(const egp_SpatialGraph& graphA) const;

  float aspectRatioE = 1;  // the width times this, the height divided by it
  float scaleE = 1;
  // In units of the box, the second turned with the head.
  ets_Float2DVec offsetE;
  ets_Float3DVec poseOffsetE;
};
