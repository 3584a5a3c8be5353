/*
 * Checks graphs of positioned nodes: their text and binary forms, the bookkeeping of nodes and
 * edges, moves and warps, convex hulls, depth taken from images, and drawing. Small graphs made by
 * hand are compared with exact numbers, while random ones are held against a property or a second
 * way to the same result. The tests share a fixture that sets up the library and supplies the
 * random numbers. Drawing goes to a graphics class that writes lines, marks and circles into a
 * string, so that their order and colours can be compared as text.
 */
#include "mathematics/egp/SpatialGraph.h"

#include <random>

#include "foundation/ebs/ObjectTest.h"
#include "images/egr/Graphics.h"
#include "images/eim/ByteImage.h"
#include "images/eim/FloatImage.h"
#include "mathematics/egp/Library.h"
#include "mathematics/egp/TestGraph.h"

namespace {

using testing::ElementsAre;
using testing::HasSubstr;

// GoogleTest builds a new fixture for each test, so the engine starts from its default seed each
// time and a test draws the same numbers whether it runs alone or after others.
class Graphs : public testing::Test {
 protected:
  Graphs() { egp_initLib(); }

  // Gives 0 to limitA - 1. As the divisor, limitA must be above 0.
  int32 below(int32 limitA) { return engineE() % limitA; }
  // Nodes at whole numbers with the ids 0, 1, ...
  egp_SpatialGraph randomGraph(int32 sizeA, int32 extentA) {
    egp_SpatialGraph graph;
    for (int32 i = 0; i < sizeA; ++i) {
      egp_SpatialNode& node = graph.addNode();
      node.idE = i;
      // C++ leaves open in which order the three arguments are evaluated, so compilers may hand
      // the numbers to x, y and z differently. Checks on random graphs must therefore not rely on
      // particular positions.
      node.posE = ets_Float3DVec(below(extentA), below(extentA), below(extentA));
    }
    return graph;
  }

 private:
  std::mt19937 engineE;
};

// Must match the writer's output to the character, with the padded ids and the blanks after
// "nodes:" and "edges:", because the test compares the text written with this one.
constexpr char kFace[] = R"(egp_SpatialGraph 1.01
raw tag = "a" spatial tag = ""
principal mat = ets_Float3DMat ( ( 1, 0, 0 ), ( 0, 1, 0 ), ( 0, 0, 1 ) )
nodes: 
  id =    7 bf = 0X80000000 pos = ( 1, 2, 0 )
  id =  100 bf = 0X80000000 pos = ( 4.5, -2, 0 )
end_of_nodes
edges: 
  connection 0, 1
end_of_edges
)";

TEST_F(Graphs, WriteWhatTheyRead) {
  ebs_testLibrary("egp");
  egp_SpatialGraph graph;
  graph.fromString(kFace);
  ebs_String text;
  graph.toString(text);
  EXPECT_EQ(text, ebs_String(kFace));
  ebs_testStreams(graph);

  const ets_Float3DAlt alt(ets_rotationMat({1, 2, 3}), {4, 5, 6});
  egp_SpatialGraph mapped = graph;
  mapped.transform(alt);
  EXPECT_TRUE(mapped.node(1).posE == alt.map({4.5, -2, 0}));
  // The matrix starts as the identity, so one transform leaves exactly that of alt; the offset has
  // no part in it.
  EXPECT_TRUE(mapped.principalMatE == alt.matE);
  ert_TmplArr<uint8> bytes;
  graph.writeBytes(bytes, esm_IO_BINARY);
  // The stream has to find out by itself that the bytes are binary. Transforming the graph read
  // from it must then give the same as transforming the one that was written.
  esm_InMemStream in(bytes.data(), bytes.size(), esm_IO_DETECT);
  egp_SpatialGraph read;
  in >> read;
  read.transform(alt);
  EXPECT_TRUE(read == mapped);
  EXPECT_FALSE(read == graph);

  // The other forms that stored models have.
  constexpr const char* kOthers[] = {
      "egp_SpatialGraph 1.01 raw tag = \"a\" spatial tag = \"\" principal mat = ets_Float3DMat "
      "((1,0,0),(0,1,0),(0,0,1))"
      " nodes: id = 7 bf = 0X0 pos = (1,2) id = 100 bf = 0X0 pos = (4.5,-2) end_of_nodes"
      " edges: connection 1, 0 connection 0, 1 end_of_edges",
      "egp_SpatialGraph 1.00 raw tag = a\nspatial tag =\nprincipal matrix = ets_Float3DMat ((1,0,0),(0,1,0),(0,0,1))"
      " number of nodes = 2 node index 0: id = 7 group bit field = no groups position (1, 2)"
      " node index 1: egp_SpatialNode id = 100 group bit field = 0X80000000 position (4.5, -2, 0)"
      " number of edges = 1 edge index 0: connection 0, 1",
  };
  // Both texts must give the graph of kFace: a node without groups gets 0x80000000, a position of
  // two numbers gets z = 0, and the connections 1, 0 and 0, 1 count as one edge.
  for (const char* const other : kOthers) {
    read.fromString(other);
    EXPECT_EQ(read.node(0).groupsE, 0x80000000u);
    EXPECT_TRUE(read.node(1).posE == graph.node(1).posE);
    EXPECT_EQ(read.rawTagE, ebs_String("a"));
    EXPECT_EQ(read.edgeCount(), 1);
  }
}

TEST_F(Graphs, RawGraphsKeepTheirTagsInOneLine) {
  egp_RawGraph graph;
  graph.rawTagE = "two\nlines";
  graph.createNodes(2);
  graph.node(1).idE = 9;
  graph.addEdge(1, 0);
  const std::string text = ebs_streamOf(graph, esm_IO_TEXT);
  EXPECT_THAT(text, HasSubstr("egp_RawGraph 1.00 raw tag = two lines\nnumber of nodes = 2\nnode index 0: egp_RawNode "
                              "id = 0\ngroup bit field = 0X80000000\n"));
  EXPECT_THAT(text, HasSubstr("edge index 0: connection 1, 0\n"));
  // The line break was written as a blank, so the tag has to be changed to its written form before
  // the graph can equal the one read back.
  graph.rawTagE = "two lines";
  EXPECT_TRUE(*ebs_objectFrom(text) == graph);
  ebs_testStreams(graph);

  // Each text is paired with a part of the message it must cause. The faults are a node index out
  // of sequence, an edge to nodes that do not exist, a node count that the text does not fill, a
  // node list without its end mark, and a version above the 1.01 that kFace has.
  constexpr std::pair<const char*, const char*> kFaults[] = {
      {"egp_RawGraph 1.00 raw tag =\nnumber of nodes = 1 node index 1: id = 1 group bit field = 0X1",
       "egp_RawGraph::read( esm_InStream& inA ): wrong node index '1' read; '0' expected"},
      {"egp_RawGraph 1.00 raw tag =\nnumber of nodes = 0 number of edges = 1 edge index 0: connection 0, 0",
       "an edge joins the nodes 0 and 0 of 0"},
      {"egp_RawGraph 1.00 raw tag =\nnumber of nodes = 99999999", ""},
      {"egp_SpatialGraph 1.01 raw tag = \"\" spatial tag = \"\" principal mat = ets_Float3DMat "
       "((1,0,0),(0,1,0),(0,0,1))"
       " nodes: id = 1 bf = 0X0 pos = (1,2)",
       "id ="},
      {"egp_SpatialGraph 1.02", "is newer than"},
  };
  for (const auto& [fault, message] : kFaults) {
    // The init capture is needed because C++17 does not let a lambda capture a structured binding
    // by its name.
    EXPECT_THAT(ert_messageOf([fault = fault] { ebs_objectFrom(fault); }), HasSubstr(message)) << fault;
  }
}

TEST_F(Graphs, NodesAndEdgesStayTogether) {
  egp_SpatialGraph graph = randomGraph(4, 10);
  const egp_SpatialNode* const last = &graph.node(3);
  EXPECT_EQ(graph.addEdge(3, 1), 0);
  EXPECT_EQ(graph.addEdge(2, 3), 1);
  // Edges have no direction when they are looked up: 1, 3 is found as the edge 3, 1 and gives its
  // index 0 instead of adding a third.
  EXPECT_EQ(graph.addEdge(1, 3), 0);
  graph.insertNode(2).idE = 3;  // a second one with this id
  graph.node(2).groupsE = 4;
  // Inserting at 2 moves the old nodes 2 and 3 to 3 and 4 without moving them in memory, and the
  // edge 2, 3 is renumbered to 3, 4.
  EXPECT_EQ(&graph.node(4), last);
  EXPECT_TRUE(graph.edge(1) == (egp_Edge{3, 4}));
  // With two nodes of the same id, the first one is found.
  EXPECT_EQ(graph.nodeIndex(3), 2);
  EXPECT_EQ(graph.nodeIndex(9), -1);
  EXPECT_THAT(graph.nodeIndexArr(ebs_IntArr{3, 9, 0}), ElementsAre(2, -1, 0));
  EXPECT_THAT(graph.nodeIndexArr(4), ElementsAre(2));
  EXPECT_THAT(graph.nodeIdArr(), ElementsAre(0, 1, 3, 2, 3));
  EXPECT_FLOAT_EQ(graph.nodeDistance(0, 1), (graph.node(0).posE - graph.node(1).posE).xy().norm());
  EXPECT_EQ(graph.nodeDistance(0, 9), -1);

  egp_SpatialGraph part;
  // The indices come back sorted and without the repeated 4. Old node 4 becomes node 1, so the
  // edge 4, 1 turns into 1, 0, while 3, 4 is dropped because node 3 is not taken.
  EXPECT_THAT(part.subGraph(graph, {4, 1, 4}, egp_NODE_INDEX), ElementsAre(1, 4));
  EXPECT_TRUE(part.node(1).posE == last->posE);
  EXPECT_EQ(part.edgeCount(), 1);
  EXPECT_TRUE(part.edge(0) == (egp_Edge{1, 0}));
  // The source may be the graph itself, and an id selects all nodes that have it, here 2 and 4.
  EXPECT_THAT(graph.subGraph(graph, {3}, egp_NODE_ID), ElementsAre(2, 4));

  // Copies are graphs of their own; what is equal already stays in place.
  egp_SpatialGraph copy = part;
  const egp_SpatialNode* const node = &copy.node(0);
  part.node(0).posE = {7, 7, 7};
  EXPECT_FALSE(copy == part);
  copy = part;
  EXPECT_TRUE(copy == part);
  EXPECT_EQ(&copy.node(0), node);
  copy.copy(egp_RawGraph(part));
  // The raw graph carries no positions, so the node keeps the one it had from the assignment
  // before.
  EXPECT_TRUE(copy.node(0).posE == ets_Float3DVec(7, 7, 7));
  part.node(0).idE = 50;
  // The topology leaves ids out of account; full equality does not.
  EXPECT_TRUE(copy.equalTopology(part));
  EXPECT_FALSE(copy == part);
}

TEST_F(Graphs, ThePrincipalMatrixFollowsTheWholeGraph) {
  const ets_Float3DMat rotation = ets_rotationMat({0, 0, 0.5});
  const egp_SpatialGraph original = randomGraph(5, 100);
  egp_SpatialGraph graph = original;
  graph.rotateXY(0.5, graph.center());
  graph.scaleAboutCenter(3);
  graph.translate(ets_Float2DVec(9, 9));
  EXPECT_TRUE(graph.principalMatE == rotation * 3);
  EXPECT_TRUE(graph.principalRotation() == rotation);
  EXPECT_FLOAT_EQ(graph.principalAngle(), 0.5);
  EXPECT_LT((graph.center() - original.center() - ets_Float3DVec(9, 9, 0)).norm(), 1e-3);
  // A map that moves as well as turns.
  graph = original;
  graph.map(ets_Float3DAlt(rotation * 2, {1000, 0, 0}));
  // Only the turn and the factor 2 may show up here, 2 * cos(0.5) or about 1.755, and nothing of
  // the offset of 1000.
  EXPECT_NEAR(graph.principalMatE[0][0], 2 * std::cos(0.5), 1e-3);
  EXPECT_NEAR(graph.principalMatE[1][0], 2 * std::sin(0.5), 1e-3);
  graph.mapXY(ets_Float2DAlt({0.5, 0, 0, 0.5}, {500, 500}));
  // Halving after the doubling brings the scale back to 1.
  EXPECT_NEAR(graph.principalMatE[0][0], std::cos(0.5), 1e-3);
  EXPECT_EQ(graph.node(0).posE.z, 0);

  graph = original;
  graph.node(2).groupsE = 4;
  graph.scale(2, {}, 4);
  graph.rotateXY(1, {}, 0x80000000);
  // Together the two calls reach all nodes, but each one moves only a part, so neither may touch
  // the matrix.
  EXPECT_TRUE(graph.principalMatE == ets_Float3DMat::identity());
  EXPECT_TRUE(graph.node(2).posE == original.node(2).posE * 2);
  EXPECT_TRUE(graph.center(8) == ets_Float3DVec());
  EXPECT_TRUE(graph.boundingBox(8) == ets_FloatRect());

  graph = original;
  graph.toImage({10, 10, 60, 35}, 100, 100);
  const ets_Float3DVec p = original.node(1).posE;
  // The section is 50 x 25, so x grows by 100 / 50 = 2 and y by 100 / 25 = 4; z takes the mean of
  // both, 3.
  EXPECT_TRUE(graph.node(1).posE == ets_Float3DVec((p.x - 10) * 2, (p.y - 10) * 4, p.z * 3));
}

TEST_F(Graphs, ConvexHullsEncloseTheirNodes) {
  // Above 0 when the path from a over b to c turns left: (0, 0), (1, 0), (0, 1) gives 1. The
  // coordinates are whole numbers below 20, so floats hold the result exactly and comparing with 0
  // needs no tolerance.
  const auto turn = [](const ets_Float2DVec& aA, const ets_Float2DVec& bA, const ets_Float2DVec& cA) {
    return (bA.x - aA.x) * (cA.y - aA.y) - (bA.y - aA.y) * (cA.x - aA.x);
  };
  for (int32 n = 0; n < 1000; ++n) {
    // The sizes run from 0 to 11. An extent of 1 puts all nodes at the same place.
    const egp_SpatialGraph graph = randomGraph(n % 12, 1 + below(20));  // often with several in one line or place
    const ets_FloatPolygon hull = graph.convexHull();
    const ege_Cluster2D points = graph.cluster2D();
    const auto isNode = [&](const ets_Float2DVec& p) {
      return std::find(points.begin(), points.end(), p) != points.end();
    };
    EXPECT_TRUE(std::all_of(hull.begin(), hull.end(), isNode));
    const ets_FloatRect box = hull.size() > 0 ? hull.boundingRect() : ets_FloatRect();
    EXPECT_TRUE(box == points.boundingBox());
    for (int32 i = 0; i < hull.size(); ++i) {
      const ets_Float2DVec a = hull[i], b = hull[(i + 1) % hull.size()], c = hull[(i + 2) % hull.size()];
      // Strictly above 0, so no corner may lie on the line between its neighbours. Hulls of one or
      // two points have no such corner.
      ASSERT_TRUE(hull.size() <= 2 || turn(a, b, c) > 0);
      // No point may lie to the right of a side. For a hull of two points both directions are
      // tried, which forces all points onto their line.
      for (const ets_Float2DVec& p : points) ASSERT_GE(turn(a, b, p), 0);
    }
  }
}

TEST_F(Graphs, TransformMatsAlsoOfFlatGraphs) {
  const egp_SpatialGraph graph = randomGraph(10, 100);
  const ebs_IntArr all = graph.nodeIndexArr(egp_ALL_NODES);
  const ets_Float3DMat pose = ets_rotationMat({0.3, -0.4, 0.2}) * 1.5;
  ege_Cluster3D picture = graph.cluster3D(all);
  picture.transform(pose);
  for (ets_Float3DVec& point : picture) point.z = 0;
  const auto expectNear = [](const ets_Float3DMat& matA, const ets_Float3DMat& expectedA, double toleranceA = 1e-4) {
    for (int32 i = 0; i < 9; ++i) EXPECT_NEAR(matA[i / 3][i % 3], expectedA[i / 3][i % 3], toleranceA) << i;
  };
  // The picture has lost its z, so the third row of the pose has to be rebuilt from the other two.
  expectNear(egp_transformMat(graph.cluster3D(all), picture, true), pose);

  ege_Cluster3D flat(graph.cluster2D());
  const ets_Float3DMat turned = ets_rotationMat({0, 0, 2}) * 3;
  picture = flat;
  picture.transform(turned);
  // The rounding of a picture tilts a plane that faces the viewer by its square root.
  expectNear(egp_transformMat(flat, picture, true), turned, 3e-3);
  expectNear(egp_transformMat(flat, ege_Cluster3D(flat), false), {1, 0, 0, 0, 1, 0, 0, 0, 0});
  // Of a plane, tilted or not, that a picture shows turned out of it.
  for (const float tilt : {0.0f, 0.4f}) {
    ege_Cluster3D tilted = flat;
    tilted.transform(ets_rotationMat({0, tilt, 0}));
    picture = tilted;
    picture.transform(pose);
    for (ets_Float3DVec& point : picture) point.z = 0;
    const ets_Float3DMat mat = egp_transformMat(tilted, picture, true);
    // A rotation with the scale 1.5 times its own transpose is 2.25 times the identity. For the
    // untilted plane this is all that is asked; the pose itself is compared only for the tilted
    // one.
    expectNear(mat * mat.transposed(), ets_Float3DMat::identity() * (1.5 * 1.5));
    if (tilt > 0) expectNear(mat, pose);
  }
  expectNear(egp_transformMat(ege_Cluster3D(), ege_Cluster3D(), true), {});
  EXPECT_THROW(egp_transformMat(flat, ege_Cluster3D(), true), ert_Error);
}

TEST_F(Graphs, WarpSimilarly) {
  const egp_SpatialGraph src = randomGraph(6, 100), ref = randomGraph(5, 100);
  // An affine change is the same everywhere.
  const ets_Float2DAlt alt({1, 0.5, -0.2, 2}, {30, 40});
  egp_SpatialGraph warped = ref, graph, expected = src;
  warped.mapXY(alt);
  expected.mapXY(alt);
  graph.warpSimilarXY(src, ref, warped);
  // The norm includes z, which mapXY has set to 0 in the expected graph.
  for (int32 i = 0; i < 6; ++i) EXPECT_LT((graph.node(i).posE - expected.node(i).posE).norm(), 1e-3);
  // Any other is met at the reference nodes.
  const egp_SpatialGraph moved = randomGraph(5, 100);
  graph.warpSimilarXY(ref, ref, moved);
  for (int32 i = 0; i < 5; ++i) EXPECT_LT((graph.node(i).posE - moved.node(i).posE).xy().norm(), 1e-3);
  // One reference node only moves.
  graph.warpSimilarXY(src, egp_testGraph({{1, 1, 1}}), egp_testGraph({{3, 1, 9}}));
  // The reference goes from (1, 1) to (3, 1), which moves each node by 2 in x. Its change in z
  // from 1 to 9 is ignored, and the node keeps its own z.
  EXPECT_TRUE(graph.node(2).posE == src.node(2).posE + ets_Float3DVec(2, 0, 0));
  // Two references at one place give no direction to derive a turn or scale from; the result must
  // still be the plain move.
  graph.warpSimilarXY(src, egp_testGraph({{1, 1, 1}, {1, 1, 1}}), egp_testGraph({{3, 1, 9}, {3, 1, 9}}));
  EXPECT_LT((graph.node(2).posE - src.node(2).posE - ets_Float3DVec(2, 0, 0)).xy().norm(), 1e-3);
  // The reference has 5 nodes and its warped form 6, so they cannot be paired.
  EXPECT_THROW(graph.warpSimilarXY(src, ref, src), ert_Error);
}

TEST_F(Graphs, TakeTheirDepthFromAnImage) {
  eim_ByteImage image(5, 4);
  image.fill(0);
  image.row(1)[1] = 10;
  image.row(3)[2] = 30;
  egp_SpatialGraph graph = egp_testGraph({{1.9, 1.9, 5}, {2, 2, 5}, {4, 3, 5}, {-1, 0, 5}});
  graph.import(image, 0.5, 1);
  EXPECT_TRUE(graph.cluster3D({0, 1, 2, 3})[0] == ets_Float3DVec(1.9, 1.9, 5));
  // The pixels 10 and 30 are both one step away, counting a diagonal as one, so both are used
  // although one would do: 20 * 0.5 = 10.
  EXPECT_EQ(graph.node(1).posE.z, 10);
  // From (4, 3) the pixel 30 is two steps away and the 10 three, so only the nearer counts: 30 *
  // 0.5 = 15.
  EXPECT_EQ(graph.node(2).posE.z, 15);
  EXPECT_EQ(graph.node(3).posE.z, 0);
  graph.import(image, 1, 100);
  // There are fewer than 100 pixels with a depth, so the mean of the two there are is taken.
  EXPECT_EQ(graph.node(2).posE.z, 20);
  EXPECT_THROW(graph.import(image, 1, 0), ert_RangeError);
  EXPECT_THAT(ert_messageOf([&] { graph.import(eim_IntImage(1, 1), 1, 1); }), HasSubstr("unhandled image type"));
}

// Writes down what is drawn.
class Recorder : public egr_Graphics {
 public:
  // Keeps a reference to the caller's string, which must outlive the recorder and its clones; they
  // all append to the same log.
  explicit Recorder(std::string& logA) : logE(logA) {}

  ert_TmplPtr<egr_Graphics> clone() const override { return ert_make<Recorder>(*this); }
  void color(uint8 redA, uint8 greenA, uint8 blueA) override {
    colorE = std::to_string(redA) + "." + std::to_string(greenA) + "." + std::to_string(blueA);
  }
  void drawLine(const ets_Int2DVec& startA, const ets_Int2DVec& endA) const override {
    log("line " + text(startA) + " " + text(endA));
  }
  void drawMark(const ets_Int2DVec& positionA, int32 sizeA) const override {
    log("mark " + text(positionA) + " " + std::to_string(sizeA));
  }
  void drawCircle(const ets_Int2DVec& centerA, int32 radiusA) const override {
    log("circle " + text(centerA) + " " + std::to_string(radiusA));
  }
  void drawBitmap(const ets_IntRect&, const egr_Bitmap&, const ets_IntRect&) const override {}

 private:
  static std::string text(const ets_Int2DVec& posA) { return std::to_string(posA.x) + "," + std::to_string(posA.y); }
  // Can be const, as the drawing methods require, because it changes the string referred to and
  // not the member.
  void log(const std::string& whatA) const { logE += colorE + " " + whatA + "\n"; }

  std::string& logE;
  std::string colorE;
};

TEST_F(Graphs, PaintThemselves) {
  egp_SpatialGraph graph = egp_testGraph({{0, 0, 0}, {10, 10, 0}});
  graph.addEdge(0, 1);
  graph.node(1).groupsE = 2;
  std::string log;
  const Recorder recorder(log);
  graph.paint(recorder, {3, 4});
  // Edges come before nodes, so the marks lie on top of the lines. The colour of a mark depends on
  // the groups of its node.
  EXPECT_EQ(log, "0.64.192 line 3,4 13,14\n0.255.0 mark 3,4 1\n255.255.0 mark 13,14 1\n");
  log.clear();
  graph.paint(recorder, ets_IntRect(1, 1, 92, 92));
  EXPECT_EQ(log, "0.64.192 line 1,1 101,101\n0.255.0 mark 1,1 2\n255.255.0 mark 101,101 2\n");
  log.clear();
  graph.paintAxes(recorder);
  // With the identity, x and y each reach 32 pixels from the centre (5, 5), while z points along
  // the line of sight and shrinks to a point.
  EXPECT_EQ(log, "255.0.0 line 5,5 37,5\n0.255.0 line 5,5 5,37\n0.255.255 line 5,5 5,5\n");
  log.clear();
  ege_BallCluster2D balls;
  balls.add({1.4, 2.5});
  // The qualified call bypasses the override and draws the points as marks; the call through balls
  // below draws circles.
  balls.ege_Cluster2D::paint(recorder, {10, 10});
  balls.radiusArrE[0] = 4.9;
  balls.paint(recorder, {10, 10});
  // Positions are rounded, 12.5 to 13, but the radius is cut off, 4.9 to 4.
  EXPECT_EQ(log, "0.255.0 mark 11,13 2\n0.255.0 circle 11,13 4\n");
  log.clear();
  graph.node(1).posE.y = 0;
  graph.paint(recorder, ets_IntRect(0, 0, 91, 91));
  // Both nodes now have y = 0, so their box has no height to fit into the rectangle, and nothing
  // is drawn.
  EXPECT_EQ(log, "");
  EXPECT_THAT(ert_messageOf([&] { egp_RawGraph().paint(recorder, ets_Int2DVec()); }),
              HasSubstr("'egp_RawGraph' cannot be displayed"));
}

}  // namespace
