#include "tracking/vde/StdGraphMerger.h"

#include "foundation/ebs/Fields.h"

void vde_StdGraphMerger::fields(ebs_Fields& fieldsA) {
  ebs_Object::fields(fieldsA);
  fieldsA.version(100, staticClassId());
  fieldsA.optional("use unmatched 1 = ", useUnmatched1E);
  fieldsA.optional("use unmatched 2 = ", useUnmatched2E);
  fieldsA.optional("mat balance =     ", matBalanceE);
  fieldsA.optional("node balance =    ", nodeBalanceE);
}

egp_SpatialGraph vde_StdGraphMerger::merge(const egp_SpatialGraph& graph1A, const egp_SpatialGraph& graph2A) const {
  egp_SpatialGraph merged;
  merged.principalMatE = graph1A.principalMatE * (1 - matBalanceE) + graph2A.principalMatE * matBalanceE;
  for (int32 i = 0; i < graph1A.nodeCount(); ++i) {
    const egp_SpatialNode& node = graph1A.node(i);
    const int32 partner = graph2A.nodeIndex(node.idE);
    if (partner < 0 && !useUnmatched1E) continue;
    egp_SpatialNode& result = merged.addNode();
    result = node;
    if (partner >= 0) result.posE = node.posE * (1 - nodeBalanceE) + graph2A.node(partner).posE * nodeBalanceE;
  }
  for (int32 i = 0; useUnmatched2E && i < graph2A.nodeCount(); ++i) {
    if (graph1A.nodeIndex(graph2A.node(i).idE) < 0) merged.addNode() = graph2A.node(i);
  }
  return merged;
}
