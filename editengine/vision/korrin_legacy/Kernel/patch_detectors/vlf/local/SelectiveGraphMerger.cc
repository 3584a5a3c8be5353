/*
 * Builds the merged graph in two passes: first the chosen nodes of graph 1, blended where graph 2
 * contributes the same id, then those of graph 2 that the result still lacks. The result's node
 * order thus follows graph 1 first.
 */
#include "patch_detectors/vlf/local/SelectiveGraphMerger.h"

void vlf_SelectiveGraphMerger::fields(ebs_Fields& fieldsA) {
  ebs_Object::fields(fieldsA);
  fieldsA.version(100, staticClassId());
  fieldsA.optional("id arr 1 =     ", idArr1E);
  fieldsA.optional("id arr 2 =     ", idArr2E);
  fieldsA.optional("mat balance =  ", matBalanceE);
  fieldsA.optional("node balance = ", nodeBalanceE);
}

egp_SpatialGraph vlf_SelectiveGraphMerger::merge(const egp_SpatialGraph& graph1A,
                                                 const egp_SpatialGraph& graph2A) const {
  egp_SpatialGraph result;
  result.principalMatE = graph1A.principalMatE * (1 - matBalanceE) + graph2A.principalMatE * matBalanceE;
  const auto add = [&](int32 idA, const ets_Float3DVec& posA) {
    egp_SpatialNode& node = result.addNode();
    node.idE = idA;
    node.posE = posA;
  };
  for (int32 i = 0; i < graph1A.nodeCount(); ++i) {
    const egp_SpatialNode& node = graph1A.node(i);
    if (!idArr1E.contains(node.idE)) continue;
    // Stays -1 when graph 2 may not contribute this id or has no such node; the position of graph
    // 1 is then taken unblended.
    const int32 other = idArr2E.contains(node.idE) ? graph2A.nodeIndex(node.idE) : -1;
    add(node.idE, other < 0 ? node.posE : node.posE * (1 - nodeBalanceE) + graph2A.node(other).posE * nodeBalanceE);
  }
  for (int32 i = 0; i < graph2A.nodeCount(); ++i) {
    const egp_SpatialNode& node = graph2A.node(i);
    // The look into the result keeps blended nodes from being added twice.
    if (idArr2E.contains(node.idE) && result.nodeIndex(node.idE) < 0) add(node.idE, node.posE);
  }
  return result;
}
