#include "recognition/vfr/ToolkitGraphCreator.h"

#include <numeric>

#include "recognition/vfr/Face.h"

namespace {

constexpr char kInProcess[] = "void vfr_ToolkitGraphCreator::inProcess() const";

int32 findNode(const egp_SpatialGraph& graphA, int32 idA, uint32 groupMaskA) {
  for (int32 i = 0; i < graphA.nodeCount(); ++i) {
    const egp_SpatialNode& node = graphA.node(i);
    if (node.idE == idA && (node.groupsE & groupMaskA) == groupMaskA) return i;
  }
  throw ert_Error("%s: id '%i' not found in graph", kInProcess, idA);
}

}  // namespace

void vfr_ToolkitGraphCreator::fields(ebs_Fields& fieldsA) {
  epi_Module::fields(fieldsA);
  fieldsA.namedVersion(102, staticClassId());
  fieldsA("id arr = ", idArrE);
  fieldsA("group bf mask = ", groupMaskE);
  fieldsA("max nodes = ", maxNodesE, 101);
  fieldsA("out graph ref = ", outGraphRefE, 102);
}

void vfr_ToolkitGraphCreator::inProcess() const {
  epi_CommonDCR& carrier = dcr();
  if (!carrier.contains(epi_MAIN_SPATIAL_GRAPH)) throw ert_Error("%s: epi_MAIN_SPATIAL_GRAPH missing", kInProcess);
  const egp_SpatialGraph& found = carrier.spatialGraph(epi_MAIN_SPATIAL_GRAPH);
  const auto graph = ert_make<egp_SpatialGraph>();
  if (outGraphRefE) {
    *graph = *outGraphRefE;
    graph->mapXY(vfr_faceMap(*graph, found));
  } else {
    *graph = extract(found);
  }
  carrier.set(epi_TOOLKIT_BOUNDING_BOX, found.boundingBox());
  carrier.set(epi_TOOLKIT_GRAPH).share(graph);
}

egp_SpatialGraph vfr_ToolkitGraphCreator::extract(const egp_SpatialGraph& graphA) const {
  const int32 nodes = graphA.nodeCount(), count = std::clamp(maxNodesE, 0, nodes);
  ebs_IntArr order(nodes);
  std::iota(order.begin(), order.end(), 0);
  for (int32 i = 0; i < idArrE.size(); ++i) {
    const int32 node = findNode(graphA, idArrE[i], groupMaskE);
    if (i < nodes) std::swap(order[i], order[order.index(node)]);
  }
  if (count < idArrE.size()) {
    throw ert_Error("%s: extracted %i of %i requested nodes", kInProcess, count, idArrE.size());
  }
  egp_SpatialGraph graph;
  for (int32 i = 0; i < count; ++i) graph.addNode() = graphA.node(order[i]);
  return graph;
}
