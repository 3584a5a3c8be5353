#include "tracking/vde/LocalDetector.h"

#include "foundation/ebs/ObjectTest.h"
#include "patch_detectors/vlf/Library.h"
#include "patch_detectors/vlf/test_model/Photos.h"

namespace {

// Where the portrait's pupils are.
constexpr float kEyes[2][2] = {{203.6f, 101.1f}, {246.4f, 103.6f}};

egp_SpatialGraph eyesWith(const ets_Float2DVec& offset0A, const ets_Float2DVec& offset1A) {
  egp_SpatialGraph graph;
  for (int32 eye = 0; eye < 2; ++eye) {
    const ets_Float2DVec& offset = eye == 0 ? offset0A : offset1A;
    egp_SpatialNode& node = graph.addNode();
    node.idE = eye;
    node.posE = {kEyes[eye][0] + offset.x, kEyes[eye][1] + offset.y, 0};
  }
  return graph;
}

void expectEyes(const egp_SpatialGraph& graphA, float toleranceA) {
  for (int32 eye = 0; eye < 2; ++eye) {
    ASSERT_EQ(graphA.node(eye).idE, eye);
    const ets_Float3DVec& pos = graphA.node(eye).posE;
    EXPECT_LT(std::hypot(pos.x - kEyes[eye][0], pos.y - kEyes[eye][1]), toleranceA);
  }
}

}  // namespace

class vlf_LocalDetectors : public testing::Test {
 protected:
  void SetUp() override { vlf_initLib(); }

  float process(const ebs_ObjectPtr& detectorA, const char* photoA, const egp_SpatialGraph& graphA) {
    graphE = graphA;
    return dynamic_cast<const vde_LocalDetector&>(*detectorA)
        .process(eim_ByteImage(vlf_testPhoto(photoA)), graphE, graphE);
  }

  egp_SpatialGraph graphE;
};

TEST_F(vlf_LocalDetectors, FindsEyesNearTheirPredictedPlaces) {
  const ebs_ObjectPtr detector = ebs_objectFrom(R"(vlf_LocalDetector 1.01
      patch size = ( 20, 20 ) scan width = 24 scan height = 24 stride = 1 dense conf thr = 0
      interpolated warping = true warp scale threshold = 2
      ref graph = egp_SpatialGraph 1.01 raw tag = "" spatial tag = ""
        principal mat = ets_Float3DMat ( ( 1, 0, 0 ), ( 0, 1, 0 ), ( 0, 0, 1 ) )
        nodes: id = 0 bf = 0X80000000 pos = ( 0, 0, 0 ) id = 1 bf = 0X80000000 pos = ( 40, 0, 0 ) end_of_nodes
        edges: end_of_edges
      scan data:
        "left" ( 0, 0 ) feature = ")" FACE_TEST_DATA R"(/cascades/eye.txt"
        "right" ( 40, 0 ) feature = ")" FACE_TEST_DATA R"(/cascades/eye.txt"
      end_of_data
      stage base = 0.1 outlier distance = 5 reset undetected positions = false keep input nodes = true
      specs = NULL shape map = NULL)");
  const struct {
    ets_Float2DVec left, right;
  } offsets[] = {{{7, 0}, {-7, 0}}, {{-7, 0}, {7, 0}}, {{0, 7}, {0, -7}}, {{5, 5}, {-5, -5}}, {{-5, 5}, {5, 5}}};
  for (const auto& [left, right] : offsets) {
    egp_SpatialGraph predicted = eyesWith(left, right);
    predicted.addNode().idE = 9;
    EXPECT_GT(process(detector, "astronaut", predicted), 0.9f);
    expectEyes(graphE, 3);
    EXPECT_EQ(graphE.nodeIndex(9), 2);
  }
  EXPECT_LT(process(detector, "grass", eyesWith({}, {})), 0.1f);
}

TEST_F(vlf_LocalDetectors, PlacesAWholeFaceWithOneCascade) {
  const ebs_ObjectPtr detector = ebs_objectFrom(R"(vlf_SingleLocalDetector 1.00
      image trafo = vde_DownscaleImageTrafo 1.00 {
        region = ets_IntRect vecMin = ( 140, 30 ) vecMax = ( 320, 210 )
        factor = 1
      }
      feature = ")" FACE_TEST_DATA R"(/cascades/frontalface_alt.txt"
      stage base = 0 min scale = 3 max scale = 7 scale step = 1.1 stride = 2 dense stage drop = 0
      ref graph = ")" FACE_TEST_DATA R"(/cascades/eyes.txt" conf map = NULL)");
  EXPECT_GT(process(detector, "astronaut", eyesWith({10, 0}, {20, 10})), 0);
  expectEyes(graphE, 6);
  EXPECT_EQ(process(detector, "grass", eyesWith({}, {})), 0);
}
