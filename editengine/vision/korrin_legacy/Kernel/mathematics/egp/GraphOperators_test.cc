#include "mathematics/egp/GraphOperators.h"

#include "foundation/ebs/BoxedValues.h"
#include "foundation/ebs/ObjectTest.h"
#include "mathematics/egp/Alignment.h"
#include "mathematics/egp/Library.h"
#include "mathematics/egp/ObjGraph.h"

namespace {

using testing::HasSubstr;

// A model with depth; its nodes have the ids -1, 0, 1, ...
egp_SpatialGraph model() {
  egp_SpatialGraph graph;
  for (int32 i = 0; i < 8; ++i) {
    egp_SpatialNode& node = graph.addNode();
    node.idE = i - 1;
    node.posE = ets_Float3DVec(i * 7 % 5, i * 3 % 8, i * i % 7) * 10;
  }
  return graph;
}

// The distance to the same landmarks, without the node -1.
double distance(const egp_SpatialGraph& aA, const egp_SpatialGraph& bA) {
  double max = 0;
  for (int32 i = 0; i < aA.nodeCount(); ++i) {
    const int32 id = aA.node(i).idE, other = bA.nodeIndex(id);
    if (id >= 0 && other >= 0) max = std::max(max, (aA.node(i).posE - bA.node(other).posE).norm());
  }
  return max;
}

TEST(GraphAlignment, GoesBySharedIds) {
  egp_initLib();
  const egp_SpatialGraph graph = model();
  const ets_Float3DAlt turn(ets_rotationMat({0, 0, 1}) * 2, {5, 6, 0}),
      pose(ets_rotationMat({0.2, 0.4, 1}) * 2, {5, 6, 0});
  // Others in another order, and without two of the nodes.
  const auto picture = [&](const ets_Float3DAlt& altA) {
    egp_SpatialGraph moved = graph, other;
    moved.transform(altA);
    other.subGraph(moved, {0, 2, 3, 5, 6, 7}, egp_NODE_INDEX);
    other.node(0).posE = {999, 999, 999};
    other.insertNode(0) = other.node(5);
    other.node(6).idE = 99;
    return other;
  };
  const auto expectFit = [&](const egp_SpatialGraph& dstA, const auto& altA) {
    egp_SpatialGraph moved = graph;
    moved.transform(altA);
    EXPECT_LT(distance(dstA, moved), 1e-3);
  };
  expectFit(picture(turn), ets_Float3DAlt(ets_Float3DMat(1, 0, 0, 0, 1, 0, 0, 0, 2), {}) *
                               ets_Float3DAlt(egp_alt(graph, picture(turn), ets_RIGID)));
  expectFit(picture(pose), egp_alt3D(graph, picture(pose), ets_RIGID));
  EXPECT_LT((egp_rigidAlt(graph, picture(pose)).matE.row(2) - pose.matE.row(2)).norm(), 1e-4);

  egp_StdRigidFit fit;
  expectFit(picture(pose), fit.alt(graph, picture(pose)));
  fit.limitDstToXYE = true;
  EXPECT_LT((fit.alt(graph, picture(pose)).matE.row(2) - pose.matE.row(2)).norm(), 1e-4);
  fit.limitSrcToXYE = true;
  expectFit(picture(turn), fit.alt(graph, picture(turn)));
  EXPECT_THAT(ebs_streamOf(fit, esm_IO_TEXT), HasSubstr("limit src to xy = true\nlimit dst to xy = true\n"));
  ebs_testStreams(fit);
  fit.limitDstToXYE = false;
  EXPECT_THAT(ert_messageOf([&] { fit.alt(graph, graph); }), HasSubstr("is not implemented"));

  egp_SpatialGraph warped = graph, target = picture(pose);
  warped.mapXY(egp_createRBFMap(graph, target, ets_RIGID_MIRROR, ege_RBF_LINEAR));
  target.mapXY(ets_Float2DAlt());  // sets z to 0
  EXPECT_LT(distance(warped, target), 1e-3);
  ege_RBFMap3D map;
  egp_initRBFMap3D(graph, picture(pose), map, ets_RIGID, ege_RBF_LINEAR);
  warped = graph;
  warped.map(map);
  EXPECT_LT(distance(warped, picture(pose)), 1e-3);
}

TEST(GraphAlignment, TellsHowAlikeGraphsAre) {
  const egp_SpatialGraph graph = model();
  EXPECT_EQ(egp_graphSim(graph, graph), 1);
  egp_SpatialGraph part, moved = graph;
  part.subGraph(graph, {1, 2, 3, 4, 5, 6, 7}, egp_NODE_INDEX);
  moved.translate(ets_Float2DVec(part.cluster2D().rmsRadius(), 0));
  EXPECT_FLOAT_EQ(egp_StdGraphMetric().sim(graph, moved), 0.5);
  part.subGraph(graph, {0, 1}, egp_NODE_INDEX);  // one of the two is -1
  EXPECT_EQ(egp_graphSim(graph, part), 0);
  EXPECT_THAT(ert_messageOf([&] { egp_StdGraphMetric().sim(graph, egp_RawGraph()); }),
              HasSubstr("both graphs must be"));
}

TEST(ObjGraph, CarriesObjects) {
  egp_initLib();
  egp_ObjGraph graph;
  graph.genericObjectRefE = ebs_IntObj(1);
  graph.addNode().idE = 4;
  graph.addNode().objectE = ebs_IntObj(2);
  graph.addEdge(0, 1);
  graph.objTagE = "jets";
  ebs_testStreams(graph);

  egp_ObjGraph copy = graph;
  copy.globalObjectRefE = ebs_IntObj(3);
  EXPECT_TRUE(copy == graph);
  copy.node(1).objectE.object<ebs_IntObj>().valueE = 5;
  EXPECT_FALSE(copy == graph);
  EXPECT_EQ(graph.node(1).objectE.object<ebs_IntObj>().valueE, 2);
  // Positions alone.
  egp_SpatialGraph positions(graph);
  positions.node(1).posE = {1, 2, 3};
  positions.rawTagE = "moved";
  copy.copy(positions);
  EXPECT_EQ(copy.node(1).objectE.object<ebs_IntObj>().valueE, 5);
  EXPECT_TRUE(copy.node(1).posE == ets_Float3DVec(1, 2, 3));
  EXPECT_TRUE(positions == copy);

  // Streams of versions without the graph's own objects.
  const std::string text =
      "raw tag =\nspatial tag =\nobj tag = old\nprincipal matrix = ets_Float3DMat ((1,0,0),(0,1,0),(0,0,1))"
      " number of nodes = 1 node index 0: id = 3 group bit field = 0X1 position (1, 2) NULL number of edges = 0";
  copy.fromString("egp_ObjGraph 1.00 " + text);
  EXPECT_TRUE(copy.globalObjectRefE);
  copy.fromString("egp_ObjGraph 1.01 " + text + " generic object ref = NULL");
  EXPECT_FALSE(copy.genericObjectRefE);
  EXPECT_EQ(copy.objTagE, ebs_String("old"));
}

}  // namespace
