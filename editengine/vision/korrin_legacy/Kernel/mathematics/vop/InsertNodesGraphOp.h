#pragma once

#include "foundation/ebs/ObjectSets.h"
#include "mathematics/egp/GraphOperators.h"

// Adds nodes at weighted sums of the positions of others, such as half-way between two landmarks. Nodes that are there
// already are moved. One after another, so that later nodes can build on earlier ones.
class vop_InsertNodesGraphOp : public egp_GraphOperator {
  ebs_CLASS(vop_InsertNodesGraphOp);

  void fields(ebs_Fields& fieldsA) override;
  // Throws when a node to build on is missing.
  void process(egp_SpatialGraph& graphA) const override;

  // Under the id of each new node an ebs_ObjectISet with the weights, under the ids of the others.
  ebs_ObjectISet nodeParamE;
};
