#include "recognition/vfr/VbfLandmarker.h"

#include "network_detectors/vbf/TestFace.h"
#include "recognition/vfr/Library.h"

namespace {

using testing::HasSubstr;

// Leaves graphA to the module, as a face finder does.
epi_CommonDCR refined(const std::string& detectorA, const eim_ByteImage& imageA, const egp_SpatialGraph& graphA,
                      const std::string& sdkGraphA = "NULL") {
  const ebs_ObjectPtr object = ebs_objectFrom(
      "vfr_VbfLandmarker epi_Module version = 2.01 module id = 0 process approved only = false "
      "vfr_VbfLandmarker version = 1.00 detector = " +
      detectorA + " sdk graph = " + sdkGraphA);
  epi_CommonDCR carrier;
  imageA >> carrier;
  carrier.set(epi_MAIN_SPATIAL_GRAPH, graphA);
  return dynamic_cast<epi_Module&>(*object).in(carrier).out();
}

TEST(vfr_VbfLandmarker, RefinesLandmarksWithOneDetectorAfterTheOther) {
  vfr_initLib();
  vbf_TestFace face;
  const ets_Float2DAlt pose = face.randomPose();
  const eim_ByteImage image = face.picture(pose);
  egp_SpatialGraph truth = face.graph(), known = face.graph(0.5);
  truth.transform(pose);
  const egp_SpatialGraph start = face.pushedOff(truth);

  const epi_CommonDCR once = refined(face.detector(), image, start);
  EXPECT_TRUE(once.approved());
  EXPECT_FALSE(once.contains(epi_TOOLKIT_GRAPH));

  // Callers get the landmarks that they know, with one in the middle of the face that the detectors do not look for.
  const ets_Float3DVec middle = known.center();
  known.addNode().idE = 99;
  known.node(face.kNodes).posE = middle;
  const epi_CommonDCR twice = refined("ebs_ObjectArr { " + face.detector() + face.advancedDetector() + " }", image,
                                      start, ebs_streamOf(known, esm_IO_TEXT));
  const egp_SpatialGraph& graph = twice.spatialGraph(epi_MAIN_SPATIAL_GRAPH);
  const egp_SpatialGraph& toolkitGraph = twice.spatialGraph(epi_TOOLKIT_GRAPH);
  for (int32 i = 0; i < face.kNodes; ++i) {
    EXPECT_LT((graph.node(i).posE - truth.node(i).posE).norm(), 1);
    EXPECT_LT((toolkitGraph.node(i).posE - graph.node(i).posE).norm(), 0.01);
  }
  EXPECT_LT((toolkitGraph.node(face.kNodes).posE - truth.center()).norm(), 1);
  const float second = refined(face.advancedDetector(), image, once.spatialGraph(epi_MAIN_SPATIAL_GRAPH)).confidence();
  EXPECT_FLOAT_EQ(twice.confidence(), (once.confidence() + second) / 2);
}

TEST(vfr_VbfLandmarker, RefusesWhatIsNoDetector) {
  vfr_initLib();
  const std::pair<const char*, const char*> cases[] = {
      {"NULL", "detector is missing"},
      {"ebs_ObjectArr { }", "Incorrect detector attached 'ebs_ObjectArr'"},
      {"ebs_ObjectArr { ebs_IntObj 1 }", "Incorrect detector attached 'ebs_IntObj'"},
  };
  for (const auto& [detector, reason] : cases) {
    EXPECT_THAT(ert_messageOf([&] { refined(detector, eim_ByteImage(9, 9), {}); }), HasSubstr(reason));
  }
}

}  // namespace
