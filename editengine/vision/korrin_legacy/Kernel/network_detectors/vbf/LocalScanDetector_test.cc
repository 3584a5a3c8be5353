#include "network_detectors/vbf/LocalScanDetector.h"

#include "mathematics/ets/Matrices.h"
#include "network_detectors/vbf/Library.h"
#include "network_detectors/vbf/LocalScanInfo.h"
#include "network_detectors/vbf/TestFace.h"

namespace {

using testing::HasSubstr;

class vbf_LocalDetectors : public testing::Test {
 protected:
  void SetUp() override { vbf_initLib(); }

  // Looks for the landmarks from places so many pixels off, and returns the confidence.
  float process(const std::string& detectorA, const eim_ByteImage& imageA, float distanceA = 4) {
    const ebs_ObjectPtr object = ebs_objectFrom(detectorA);
    const auto& detector = dynamic_cast<const vbf_LocalDetector&>(*object);
    graphE = faceE.pushedOff(truth(), distanceA);
    const float confidence = detector.process(imageA, graphE, graphE);
    activitiesE = detector.actArr();
    return confidence;
  }
  egp_SpatialGraph truth() const {
    egp_SpatialGraph truth = faceE.graph();
    truth.transform(poseE);
    return truth;
  }
  float error(int32 nodeA) const { return (graphE.node(nodeA).posE - truth().node(nodeA).posE).norm(); }

  // All landmarks are in their places, but for one that may be missing.
  void expectFace(float confidenceA, int32 missingA = -1) {
    const int32 found = faceE.kNodes - (missingA >= 0);
    float sum = 0;
    for (int32 node = 0; node < faceE.kNodes; ++node) {
      EXPECT_EQ(activitiesE[node] < 0, node == missingA) << node;
      if (node == missingA) continue;
      EXPECT_LT(error(node), 1) << node;
      sum += activitiesE[node];
    }
    EXPECT_NEAR(confidenceA, (found - 1 + sum / found) / faceE.kNodes, 1e-5);
  }

  vbf_TestFace faceE;
  ets_Float2DAlt poseE = faceE.randomPose();
  egp_SpatialGraph graphE;
  ebs_FloatArr activitiesE;
};

TEST_F(vbf_LocalDetectors, PullLandmarksToTheirPlaces) {
  const std::string advanced = faceE.advancedDetector();
  std::string levels =
      ebs_changed(advanced, faceE.features(), "ebs_ObjectArr { " + faceE.features() + faceE.features() + "}\n");
  levels = ebs_changed(levels, faceE.bitParam(), "ebs_ObjectArr { " + faceE.bitParam() + faceE.bitParam() + "}\n");
  levels = ebs_changed(levels, "filter = false", "filter = true");
  const std::pair<const char*, std::string> detectors[] = {
      {"simple", faceE.detector()},
      {"advanced", advanced},
      {"reduced", faceE.advancedDetector(1)},
      {"sequential", levels},
      {"weighted", ebs_changed(levels, "weighted position = false", "weighted position = true")},
  };
  for (const auto& [name, detector] : detectors) {
    SCOPED_TRACE(name);
    for (int32 round = 0; round < 3; ++round) {
      poseE = faceE.randomPose();
      eim_ByteImage image = faceE.picture(poseE);
      expectFace(process(detector, image));
      const int32 missing = 3 * round + 1;
      faceE.paintOver(missing, poseE, image);
      expectFace(process(detector, image), missing);
    }
  }
}

TEST_F(vbf_LocalDetectors, DecideAboutMissingLandmarks) {
  constexpr int32 kMissing = 5;
  const std::string detector = faceE.advancedDetector();
  eim_ByteImage image = faceE.picture(poseE);
  faceE.paintOver(kMissing, poseE, image);
  // A model of shapes knows where it must be. Without components it only knows the mean shape.
  ebs_ObjectSet shapes;
  shapes.put(2, faceE.graph());
  shapes.put(515, ets_FloatMat(2 * faceE.kNodes, 1));
  auto& mean = shapes.create<ets_FloatVec>(516);
  for (const ets_Float2DVec& place : faceE.graph().cluster2D()) {
    mean.append(place.x);
    mean.append(place.y);
  }
  expectFace(process(ebs_changed(detector, "pca map = NULL", "pca map = " + ebs_streamOf(shapes, esm_IO_TEXT)), image),
             kMissing);
  EXPECT_LT(error(kMissing), 1);

  // One that lies elsewhere is found, unless that is too far away from where the others put it.
  faceE.paste(kMissing, {5, 0}, poseE, image);
  process(detector, image);
  EXPECT_GT(activitiesE[kMissing], 0);
  expectFace(process(ebs_changed(detector, "outlier distance = -1", "outlier distance = 3"), image, 1), kMissing);
}

TEST_F(vbf_LocalDetectors, FindNothingWhereNothingIs) {
  const eim_ByteImage blank(eim_testPicture(400, 400));
  const std::string detector = faceE.advancedDetector();
  // Of a single landmark that is not found, the prediction remains.
  const std::string single = detector.substr(0, detector.find("nodes = 12")) +
                             "scan nodes: \"eye\" \"left\" ( 0, 0 ) end_of_nodes " +
                             detector.substr(detector.find("weighted position"));
  for (const std::string& text : {single, ebs_changed(single, "filter = false", "filter = true"),
                                  ebs_changed(ebs_changed(detector, "scan width = 16", "scan width = 0"),
                                              "positions = false", "positions = true")}) {
    EXPECT_EQ(process(text, blank), 0);
    EXPECT_LT(activitiesE.max(), 0);
    for (int32 node = 0; node < faceE.kNodes; ++node) EXPECT_LT(error(node), 8);
  }
}

TEST_F(vbf_LocalDetectors, DropDisabledNodes) {
  const ebs_ObjectPtr detector = ebs_objectFrom(
      ebs_changed(ebs_changed(faceE.advancedDetector(), "\"node3\"", "\"-\""), "nodes = false", "nodes = true"));
  const std::string text = ebs_streamOf(*detector, esm_IO_TEXT);
  EXPECT_THAT(text, HasSubstr("nodes = 11\n"));
  EXPECT_THAT(text, testing::Not(HasSubstr("\"-\"")));
  ebs_testStreams(*detector);

  // The others still have their own features. An unknown node of the input is kept.
  egp_SpatialGraph graph = truth();
  graph.addNode().idE = 99;
  graph.node(faceE.kNodes).posE = {7, 8, 0};
  const auto& local = dynamic_cast<const vbf_LocalDetector&>(*detector);
  EXPECT_GT(local.process(faceE.picture(poseE), graph, graph), 0.9);
  EXPECT_EQ(local.actArr().size(), 11);
  EXPECT_GT(local.actArr().min(), 0);
  EXPECT_EQ(graph.node(graph.nodeIndex(99)).posE, ets_Float3DVec(7, 8, 0));
}

TEST_F(vbf_LocalDetectors, RefuseModelsThatTheyCannotRun) {
  const std::string text = faceE.advancedDetector();
  const struct {
    std::string from, to;
    const char* reason;
  } cases[] = {
      {"patch width = 24", "patch width = 20", "patch width inconsistent"},
      {"patch width = 24", "patch width = 1001", "invalid patch size"},
      {"scan width = 16", "scan width = -1", "invalid scan size"},
      {"scan width = 16", "scan width = 501", "invalid scan size"},
      {"scale exp = 0", "scale exp = 40", "scale exp"},
      {"nodes = 12\n", "nodes = 13\n\"more\" \"\" ( 0, 0 )\n", "has no feature"},
      {"bit param = " + faceE.bitParam(), "bit param = NULL\n", "Incorrect bit parameter attached"},
      {"bit param = " + faceE.bitParam(), "bit param = ebs_ObjectArr { " + faceE.bitParam() + faceE.bitParam() + "}\n",
       "more bit parameters"},
  };
  for (const auto& [from, to, reason] : cases) {
    EXPECT_THAT(ert_messageOf([&] { ebs_objectFrom(ebs_changed(text, from, to)); }), HasSubstr(reason));
  }
  const std::string reduced = ebs_changed(faceE.advancedDetector(1), "filter = false", "filter = true");
  EXPECT_THAT(ert_messageOf([&] { process(reduced, eim_ByteImage(99, 99)); }), HasSubstr("scannerE.scaleExp() != 0"));
}

TEST(vbf_LocalScanInfo, PrefersWhatPassedMoreLevels) {
  vbf_initLib();
  vbf_LocalScanner scanner;
  scanner.scaleExpE = 1;
  scanner.assign(eim_ByteImage(100, 100));
  int32 phases = 1;
  while (scanner.nextPhase()) ++phases;
  EXPECT_EQ(phases, 4);
  scanner.setBitParam({2, 1});

  vbf_LocalScanInfo info;
  info.isWeightedE = true;
  info.reset();
  info.addFirst(0, 0.5f);
  info.addFirst(1, -1);
  info.addFirst(2, 0.5f);
  info.finish(0, scanner);
  EXPECT_FLOAT_EQ(info.score(), 0.75f);
  EXPECT_EQ(info.center(), ets_Float2DVec(1 + 2 + 24, 1 + 24));  // with the last phase

  info.update(1, 0, 0.9f);
  info.update(1, 1, 0.8f);
  info.finish(1, scanner);
  info.update(2, 0, -0.5f);
  info.update(2, 1, -0.1f);
  info.finish(2, scanner);
  EXPECT_EQ(info.candidates(), 0);
  EXPECT_NEAR(info.score(), (-0.1 + 2 + 1) / 3 - 1, 1e-6);
  EXPECT_EQ(info.center(), ets_Float2DVec(1 + 4 + 24, 1 + 24));

  // Two that are more than sure do not make each other doubtful.
  info.reset();
  for (const int32 position : {0, 1}) info.addFirst(position, 3);
  info.finish(0, scanner);
  EXPECT_EQ(info.score(), 1);
}

}  // namespace
