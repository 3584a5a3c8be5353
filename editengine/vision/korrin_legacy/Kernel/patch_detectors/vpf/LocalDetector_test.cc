#include "patch_detectors/vpf/LocalDetector.h"

#include "foundation/ebs/ObjectSets.h"
#include "patch_detectors/vlf/test_model/Photos.h"
#include "patch_detectors/vpf/EigenShapeMap.h"
#include "patch_detectors/vpf/Library.h"
#include "patch_detectors/vpf/TestModels.h"

namespace {

using namespace vpf_models;
using testing::HasSubstr;

const std::string kDropped = "\"-\" \"\" \"\" ( 20, 0 ) ";

}  // namespace

class vpf_LocalDetectors : public testing::Test {
 protected:
  void SetUp() override { vpf_initLib(); }

  float process(const std::string& modelA, const char* photoA, const egp_SpatialGraph& graphA) {
    graphE = graphA;
    const ebs_ObjectPtr detector = ebs_objectFrom(modelA);
    return dynamic_cast<const vpf_LocalDetector&>(*detector).process(eim_ByteImage(vlf_testPhoto(photoA)), graphE,
                                                                     graphE);
  }

  egp_SpatialGraph graphE;
};

TEST_F(vpf_LocalDetectors, FindEyesNearTheirPredictedPlaces) {
  const std::string plain = localDetector({kLeft, kRight});
  const struct {
    std::string model;
    float tolerance;
  } cases[] = {
      {plain, 3},
      {ebs_changed(plain, "weighted position = true", "weighted position = false"), 4},
      {ebs_changed(plain, "compact features = false", "compact features = true"), 3},
      {localDetector({kLeft, kDropped, kRight}), 3},
      {"vpf_LocalDetector 1.03 ebs_ObjectList " + localDetector({kLeft}) + localDetector({kRight}) + "end_of_list " +
           kSettings + "shape map = NULL ref pose = ( 0, 0, 0 )",
       3},
  };
  const struct {
    ets_Float2DVec left, right;
  } offsets[] = {{{7, 0}, {-7, 0}}, {{-7, 0}, {7, 0}}, {{0, 7}, {0, -7}}, {{5, 5}, {-5, -5}}, {{-5, 5}, {5, 5}}};
  for (const auto& [model, tolerance] : cases) {
    SCOPED_TRACE(model);
    for (const auto& [left, right] : offsets) {
      egp_SpatialGraph predicted = eyesBeside(left, right);
      predicted.addNode().idE = 9;
      EXPECT_GT(process(model, "astronaut", predicted), 0.5f);
      expectEyes(graphE, tolerance);
      EXPECT_EQ(graphE.nodeIndex(9), 2);
    }
  }
  EXPECT_EQ(process(plain, "grass", eyesBeside({}, {})), 0);
}

TEST_F(vpf_LocalDetectors, TakeTheShapeMapOfOlderModels) {
  vpf_EigenShapeMap map;
  map.refGraphE.fromString(kRefGraph.c_str());
  map.avgE = {0, 0, 40, 0};
  map.eigenMatE.size(4, 1);
  map.eigenMatE[0] = {0, 0, 0, 1};
  map.subDimE = 1;
  EXPECT_EQ(map.map(map.refGraphE), map.refGraphE);

  ebs_ObjectSet parts;
  parts.put(2, map.refGraphE);
  parts.put(515, map.eigenMatE);
  parts.put(516, map.avgE);
  const std::string now =
      ebs_changed(localDetector({kLeft, kRight}), "shape map = NULL", "shape map = " + ebs_streamOf(map, esm_IO_TEXT));
  std::string older = ebs_changed(localDetector({kLeft, kRight}), "shape map = NULL",
                                  "pca map = " + ebs_streamOf(parts, esm_IO_TEXT) + " dim pca sub space = 1");
  older = ebs_changed(ebs_changed(older, "1.03", "1.01"), "ref pose = ( 0, 0, 0 ) ", "");
  older = ebs_changed(ebs_changed(older, "nodes = 2", "scan nodes:"), kRight, kRight + "end_of_nodes ");
  const ebs_ObjectPtr detector = ebs_objectFrom(now);
  EXPECT_TRUE(ebs_objectFrom(older)->hasSameFields(*detector));
  ebs_testStreams(*detector);
}

TEST_F(vpf_LocalDetectors, RefuseWhatDoesNotFit) {
  const std::string plain = localDetector({kLeft}), list = "vpf_LocalDetector 1.03 ebs_ObjectList ";
  const struct {
    std::string model;
    const char* message;
  } cases[] = {
      {list + plain + ebs_changed(localDetector({kRight}), "scan width = 24", "scan width = 20") + "end_of_list",
       "scanWidthE differs"},
      {list + plain + kRefGraph + "end_of_list", "invalid detector in array (egp_SpatialGraph)"},
      {list + "end_of_list", "array is empty"},
      {ebs_changed(plain, "ebs_ObjectArr { " + kEye + " }", kEye),
       "featureArrE contains wrong object (vpf_RectFeature)"},
      {ebs_changed(plain, kEye, ""), "0 features for 1 nodes"},
      {ebs_changed(plain, "patch width = 20", "patch width = 24"), "features of another patch size"},
      {ebs_changed(ebs_changed(plain, "features = false", "features = true"), "contrast = 5", "contrast = 0"),
       "keep the contrast limit at or above 1.0"},
  };
  for (const auto& [model, message] : cases) {
    EXPECT_THAT(ert_messageOf([&] { ebs_objectFrom(model); }), HasSubstr(message));
  }
}
