#include "tracking/vde/LocalDetector.h"

#include "foundation/ebs/ObjectTest.h"
#include "mathematics/egp/Alignment.h"
#include "network_detectors/vtp/Topology.h"
#include "patch_detectors/vlf/CompactRectFeature.h"
#include "patch_detectors/vlf/Library.h"
#include "patch_detectors/vlf/test_model/Photos.h"
#include "patch_detectors/vlf/test_model/Portrait.h"
#include "tracking/vde/Pose.h"

using namespace vlf_portrait;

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
    egp_SpatialGraph predicted = eyesBeside(left, right);
    predicted.addNode().idE = 9;
    EXPECT_GT(process(detector, "astronaut", predicted), 0.9f);
    expectEyes(graphE, 3);
    EXPECT_NEAR(vde_poseVec(graphE.principalMatE, vde_ROLL_PAN_TILT).z, 3.3, 2);  // as the line between the eyes
    EXPECT_EQ(graphE.nodeIndex(9), 2);
  }
  EXPECT_LT(process(detector, "grass", eyesBeside({}, {})), 0.1f);

  const struct {
    const char *from, *to, *message;
  } endless[] = {{"scan width =                 24", "scan width = 1001", "invalid scan size (1001 x 24)"},
                 {"\"right\" ( 40, 0 )", "\"right\" ( 4100, 4100 )", "out of shape"}};
  for (const auto& [from, to, message] : endless) {
    const ebs_ObjectPtr changed = ebs_objectFrom(ebs_changed(ebs_streamOf(*detector, esm_IO_TEXT), from, to));
    EXPECT_THAT(ert_messageOf([&] { process(changed, "astronaut", eyesBeside({}, {})); }), testing::HasSubstr(message));
  }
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
  EXPECT_GT(process(detector, "astronaut", eyesBeside({10, 0}, {20, 10})), 0);
  expectEyes(graphE, 6);
  EXPECT_EQ(process(detector, "grass", eyesBeside({}, {})), 0);

  // A small photo that is enlarged to millions of pixels.
  const ebs_ObjectPtr endless = ebs_objectFrom(R"(vlf_SingleLocalDetector 1.00
      image trafo = vlf_PatchImageTrafo 1.04 ref graph = ")" FACE_TEST_DATA R"(/cascades/eyes.txt"
        full warp = false width = 900 height = 900 ref distance = vde_RefDistance 1.00 id1 = 0 id2 = 1 value = 300
        offset = ( 0, 0 )
      feature = ")" FACE_TEST_DATA R"(/cascades/frontalface_alt.txt"
      stage base = 0 min scale = 0.4 max scale = 7 scale step = 1.1 stride = 2
      ref graph = ")" FACE_TEST_DATA R"(/cascades/eyes.txt" conf map = NULL)");
  graphE = eyesBeside({}, {});
  EXPECT_THAT(ert_messageOf([&] {
                dynamic_cast<const vde_LocalDetector&>(*endless).process(eim_ByteImage(9, 9), graphE, graphE);
              }),
              testing::HasSubstr("each pixel too often"));
}

// A face of four landmarks, of which two have features.
struct vlf_LayeredDetectors : vlf_LocalDetectors {
  void SetUp() override {
    vlf_LocalDetectors::SetUp();
    topologyE.idArrE = {0, 1, 2, 3};
    topologyE.posVecE = {-20, 0, 0, 20, 0, 0, 0, 25, -15, 0, 45, -5};
    for (int32 pair = 0; pair < 6; ++pair) topologyE.precVecE.append(ets_FloatVec{1, 0, 0, 1, 0, 1});
  }

  // Two equal layers: the second goes on with what the first has observed.
  ebs_ObjectPtr detector(const std::string& featureSetA, const std::string& fieldsA = "") const {
    const std::string layer = R"(vlf_LocalTopologyLayer 1.00 {
        topology fit = vtp_TopologyFit 1.00 { }
        ref distance = vde_RefDistance 1.00 id1 = 0 id2 = 1 value = 40
        scan width = 24 scan height = 24 feature set = ebs_ObjectISet 1.00 { )" +
                              featureSetA + " }" + fieldsA + " }\n";
    return ebs_objectFrom("vlf_LocalTopologyLayerDetector 1.00 { topology = " + ebs_streamOf(topologyE, esm_IO_TEXT) +
                          R"(id assoc = ebs_IntAssoc 0 = "LeftEye" 1 = "RightEye" end_of_list
                          layer arr = ebs_ObjectArr { )" +
                          layer + layer + "} }");
  }

  vtp_Topology topologyE;
};

TEST_F(vlf_LayeredDetectors, PlaceTheOtherLandmarksAsTheShapeWantsThem) {
  const std::string file = FACE_TEST_DATA "/cascades/eye.txt";
  vlf_CompactRectFeature sideways;
  sideways.readFile(file.c_str());
  vlf_Specs specs = sideways.specs();
  specs.panE = 10;
  sideways.specs(specs);
  const struct {
    ebs_ObjectPtr detector;
    float tolerance;
  } cases[] = {
      {detector("0 = \"" + file + "\" 1 = \"" + file + "\""), 3},
      // Also serves, mirrored, for the other eye, of which it is less sure.
      {detector("0 = " + ebs_streamOf(sideways, esm_IO_TEXT)), 4},
  };
  const egp_SpatialGraph shape = topologyE.meanGraph();
  const struct {
    ets_Float2DVec left, right;
  } offsets[] = {{{7, 0}, {-7, 0}}, {{-7, 0}, {7, 0}}, {{0, 7}, {0, -7}}, {{5, 5}, {-5, -5}}, {{-5, 5}, {5, 5}}};
  for (const auto& [detector, tolerance] : cases) {
    for (const auto& [left, right] : offsets) {
      egp_SpatialGraph predicted = shape;
      predicted.transform(egp_alt(shape, eyesBeside(left, right), ets_RIGID));
      EXPECT_GT(process(detector->clone(), "astronaut", predicted), 100);
      expectEyes(graphE, tolerance);
      egp_SpatialGraph expected = shape, eyes = graphE;
      eyes.node(2).idE = eyes.node(3).idE = -1;
      expected.transform(egp_alt(shape, eyes, ets_RIGID));
      for (int32 i = 2; i < 4; ++i) EXPECT_LT((graphE.node(i).posE - expected.node(i).posE).xy().norm(), 2) << i;
    }
  }
}

TEST_F(vlf_LayeredDetectors, RefuseWhatCannotWork) {
  const std::string feature = "0 = \"" FACE_TEST_DATA "/cascades/eye.txt\"";
  const struct {
    std::string featureSet, fields, message;
  } cases[] = {
      {feature, "stage base = 1", "stage base (1) is not between 0 and 1"},
      {feature, "stage base = 0", "stage base (0) is not between 0 and 1"},
      {feature, "scan height = 1", "scan region of 24 x 1 pixels is out of range"},
      {feature, "scan height = 1001", "scan region of 24 x 1001 pixels is out of range"},
      {"0 = ebs_IntObj 1", "", "unhandled feature (ebs_IntObj)"},
  };
  for (const auto& [featureSet, fields, message] : cases) {
    EXPECT_THAT(ert_messageOf([&] { detector(featureSet, fields); }), testing::HasSubstr(message));
  }
  EXPECT_THAT(ert_messageOf([&] { process(detector(""), "grass", topologyE.meanGraph()); }),
              testing::HasSubstr("no working features available"));

  const std::string features = feature + " 3 = \"" FACE_TEST_DATA "/cascades/eye.txt\"";
  const ebs_ObjectPtr wide = detector(features, "ref distance = vde_RefDistance 1.00 id1 = 0 id2 = 1 value = 6000");
  EXPECT_THAT(ert_messageOf([&] { process(wide, "grass", topologyE.meanGraph()); }),
              testing::HasSubstr("topology is out of shape"));
}
