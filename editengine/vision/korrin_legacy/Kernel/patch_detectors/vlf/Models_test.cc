
#include "foundation/ebs/ObjectTest.h"
#include "mathematics/egp/GraphOperators.h"
#include "mathematics/ets/Maps.h"
#include "patch_detectors/vlf/Library.h"
#include "tracking/vde/Pose.h"

namespace {

egp_SpatialGraph graphOf(std::initializer_list<std::pair<int32, ets_Float3DVec>> nodesA) {
  egp_SpatialGraph graph;
  for (const auto& [id, pos] : nodesA) {
    egp_SpatialNode& node = graph.addNode();
    node.idE = id;
    node.posE = pos;
  }
  return graph;
}

std::string textOf(const ebs_Object& objectA) { return ebs_streamOf(objectA, esm_IO_TEXT); }

}  // namespace

class vlf_Models : public testing::Test {
 protected:
  void SetUp() override { vlf_initLib(); }
};

TEST_F(vlf_Models, TwoPointsTellThePose) {
  // A head whose nose sticks out to the viewer, seen turned and twice as large.
  const egp_SpatialGraph head = graphOf(
      {{0, {-30, 0, 0}}, {1, {30, 0, 0}}, {2, {0, 40, 5}}, {3, {0, 20, 25}}, {4, {0, 10, 0}}, {5, {0, 10, 50}}});
  const ets_Float3DMat pose = vde_poseMat({10, -25, 0}, vde_ROLL_PAN_TILT);
  egp_SpatialGraph seen = head;
  seen.transform(pose * 2, {});
  for (int32 i = 0; i < seen.nodeCount(); ++i) seen.node(i).posE.z = 0;
  for (const char* correction : {"false", "true"}) {
    const ebs_ObjectPtr estimator =
        ebs_objectFrom("vlf_TwoPointPoseEstimator 1.00 graph 1 = " + textOf(head) + " graph 2 = " + textOf(head) +
                       " id 1 = 4 id 2 = 5 spheric z correction = " + correction);
    ets_Float3DMat found;
    dynamic_cast<const vde_PoseEstimator&>(*estimator).process(seen, found);
    EXPECT_LT((found.row(2) - pose.column(2)).norm(), 1e-3) << correction;
  }
}

TEST_F(vlf_Models, RegressionSumsPolynomials) {
  const std::string text = "vlf_MclRegSclMap 1.00 pre map = NULL order = 2 vec = ets_FloatVec ( 1, 10, 100, 1000 ) ";
  const struct {
    const char* rest;
    float result;
  } cases[] = {
      {"map offs = 8 use exp = false fix offs = 50 min out = 0 max out = 1e6", 9300},
      {"map offs = 8 use exp = false fix offs = 50 min out = 0 max out = 9000", 9000},
      {"map offs = -9340 use exp = true fix offs = 0 min out = 0 max out = 9000", float(std::exp(2.0))},
  };
  for (const auto& [rest, result] : cases) {
    const ebs_ObjectPtr object = ebs_objectFrom(text + rest);
    const auto& map = dynamic_cast<const ets_ScalarMap&>(*object);
    EXPECT_FLOAT_EQ(map.map({2, 3}), result);
    EXPECT_THAT(ert_messageOf([&] { map.map({2, 3, 4}); }), testing::HasSubstr("refVecA has incorrect size"));
  }
}

TEST_F(vlf_Models, MergerTakesTheListedNodes) {
  const ebs_ObjectPtr merger = ebs_objectFrom(
      "vlf_SelectiveGraphMerger 1.00 id arr 1 = ebs_IntArr ( 1, 2 ) id arr 2 = ebs_IntArr ( 2, 3 ) node balance = "
      "0.25");
  const egp_SpatialGraph merged =
      dynamic_cast<const egp_GraphMerger&>(*merger).merge(graphOf({{3, {1, 1, 1}}, {2, {4, 8, 0}}, {1, {5, 5, 5}}}),
                                                          graphOf({{1, {0, 0, 0}}, {3, {7, 7, 7}}, {2, {8, 8, 4}}}));
  EXPECT_TRUE(merged.hasSameFields(graphOf({{2, {5, 8, 1}}, {1, {5, 5, 5}}, {3, {7, 7, 7}}})));
}
