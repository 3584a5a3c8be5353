#include "mathematics/vop/InsertNodesGraphOp.h"

void vop_InsertNodesGraphOp::fields(ebs_Fields& fieldsA) {
  ebs_Object::fields(fieldsA);
  fieldsA.version(100, staticClassId());
  fieldsA.block([&] { fieldsA("node param = ", nodeParamE); });
}

void vop_InsertNodesGraphOp::process(egp_SpatialGraph& graphA) const {
  for (int32 i = 0; i < nodeParamE.size(); ++i) {
    const auto& weights = nodeParamE[i].object<ebs_ObjectISet>();
    ets_Double3DVec pos;
    for (int32 j = 0; j < weights.size(); ++j) {
      const int32 id = static_cast<int32>(weights.keys()[j]), index = graphA.nodeIndex(id);
      if (index < 0) {
        throw ert_Error("void vop_InsertNodesGraphOp::process( egp_SpatialGraph& graphA ) const:\nthere is no node %i",
                        id);
      }
      pos += weights.indexedToDouble(j) * ets_Double3DVec(graphA.node(index).posE);
    }
    const int32 id = static_cast<int32>(nodeParamE.keys()[i]), index = graphA.nodeIndex(id);
    egp_SpatialNode& node = index < 0 ? graphA.addNode() : graphA.node(index);
    node.idE = id;
    node.posE = ets_Float3DVec(pos);
  }
}
