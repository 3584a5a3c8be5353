#include "recognition/vpt/GraphCode.h"

#include "recognition/vpi/Coders.h"

namespace {

constexpr uint32 kLastGroup = 0x80000000;  // every node belongs to it

int64 valueCount(int64 nodesA) { return 5 * nodesA + 9; }

}  // namespace

ebs_ByteArr vpt_graphEncode(const egp_SpatialGraph& graphA) {
  if (graphA.edgeCount() > 0) {
    throw ert_Error("%s:\ngraph has edges; encoding of edges not implementd",
                    "ebs_ByteArr vpt_graphEncode( const egp_SpatialGraph& graphA )");
  }
  const int32 nodes = graphA.nodeCount(), count = int32(valueCount(nodes));
  ebs_ByteArr bytes(4 * (count + 1));
  vpi_writeBiased32(nodes, bytes.data(), 1);
  uint8* next = bytes.data() + 4;
  const auto put = [&next, count](int32 valueA) { vpi_writeBiased32(valueA, next++, count); };
  for (int32 i = 0; i < 9; ++i) put(ebs_round(graphA.principalMatE[i / 3][i % 3] * 65536));
  for (int32 i = 0; i < nodes; ++i) put(ebs_toInt32(graphA.node(i).posE.x * 256));
  for (int32 i = 0; i < nodes; ++i) put(ebs_toInt32(graphA.node(i).posE.y * 256));
  for (int32 i = 0; i < nodes; ++i) put(ebs_toInt32(graphA.node(i).posE.z * 256));
  for (int32 i = 0; i < nodes; ++i) put(graphA.node(i).idE);
  for (int32 i = 0; i < nodes; ++i) put(int32(graphA.node(i).groupsE & ~kLastGroup));
  return vpi_rlEncode(bytes);
}

egp_SpatialGraph vpt_graphDecode(const ebs_ByteArr& dataA) {
  const ebs_ByteArr bytes = vpi_rlDecode(dataA);
  const int32 nodes = bytes.size() < 4 ? -1 : vpi_readBiased32(bytes.data(), 1);
  if (nodes < 0 || bytes.size() != 4 * (valueCount(nodes) + 1)) {
    throw ert_Error("%s:\nsize mismatch", "egp_SpatialGraph vpt_graphDecode( const ebs_ByteArr& dataA )");
  }
  const uint8* next = bytes.data() + 4;
  const auto take = [&next, count = int32(valueCount(nodes))] { return vpi_readBiased32(next++, count); };
  egp_SpatialGraph graph;
  for (int32 i = 0; i < 9; ++i) graph.principalMatE[i / 3][i % 3] = float(take()) / 65536;
  for (int32 i = 0; i < nodes; ++i) graph.addNode().posE.x = float(take()) / 256;
  for (int32 i = 0; i < nodes; ++i) graph.node(i).posE.y = float(take()) / 256;
  for (int32 i = 0; i < nodes; ++i) graph.node(i).posE.z = float(take()) / 256;
  for (int32 i = 0; i < nodes; ++i) graph.node(i).idE = take();
  for (int32 i = 0; i < nodes; ++i) graph.node(i).groupsE = uint32(take()) | kLastGroup;
  return graph;
}
