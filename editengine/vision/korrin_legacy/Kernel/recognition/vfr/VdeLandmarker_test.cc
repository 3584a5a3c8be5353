#include "patch_detectors/vlf/test_model/Photos.h"
#include "patch_detectors/vpf/TestModels.h"
#include "recognition/vfr/Library.h"
#include "tracking/epi/Module.h"

namespace {

using namespace vpf_models;
using testing::HasSubstr;

std::string landmarker(const std::string& detectorA) {
  return "vfr_VdeLandmarker epi_Module version = 2.01 module id = 0 process approved only = true "
         "vfr_VdeLandmarker version = 1.05 detector = " +
         detectorA + "pose estimator = NULL sdk graph = NULL depth sdk graph = false conf exp = 1 allow color = false ";
}

// The portrait with what a module finds in it near the eyes.
epi_CommonDCR process(const std::string& moduleA) {
  epi_CommonDCR carrier;
  vlf_testPhoto("astronaut") >> carrier;
  carrier.set(epi_MAIN_SPATIAL_GRAPH, eyesBeside({5, 5}, {-5, 5}));
  epi_ModulePtr module;
  module = ebs_objectFrom(moduleA);
  return module->in(carrier).out();
}

}  // namespace

TEST(vfr_VdeLandmarker, MovesTheLandmarksToTheEyes) {
  vfr_initLib();
  const std::string plain = landmarker(localDetector({kLeft, kRight}));
  const epi_CommonDCR found = process(plain);
  ASSERT_TRUE(found.approved());
  expectEyes(found.spatialGraph(epi_MAIN_SPATIAL_GRAPH), 3);
  EXPECT_FALSE(found.contains(epi_POSE_INFO));

  // Callers get the landmarks that they want: here the place between the eyes.
  std::string more = ebs_changed(plain, "conf exp = 1", "conf exp = 2");
  more = ebs_changed(more, "sdk graph = NULL",
                     "sdk graph = " + ebs_changed(kRefGraph, "end_of_nodes",
                                                  "id = 7 bf = 0X80000000 pos = ( 20, 0, 0 ) end_of_nodes"));
  const epi_CommonDCR squared = process(more);
  EXPECT_NEAR(squared.confidence(), found.confidence() * found.confidence(), 1e-6);
  EXPECT_EQ(squared.object<ebs_ObjectSSet>(epi_ATTRIBUTES).objectRef("lm-conf").object<ebs_FloatObj>().valueE,
            squared.confidence());
  const egp_SpatialGraph& graph = squared.spatialGraph(epi_TOOLKIT_GRAPH);
  expectEyes(graph, 3);
  EXPECT_LT((graph.node(2).posE.xy() - (kPupils[0] + kPupils[1]) * 0.5).norm(), 3);
}

TEST(vfr_VdeLandmarker, ReadsTheCollectionsOfOlderModels) {
  vfr_initLib();
  const auto older = [](const std::string& detectorsA) {
    std::string text = ebs_changed(landmarker("ebs_ObjectList " + detectorsA + "end_of_list "), "1.05", "1.01");
    for (const char* field : {"pose estimator = NULL ", "depth sdk graph = false ", "allow color = false "}) {
      text = ebs_changed(text, field, "");
    }
    return text;
  };
  const std::string both = localDetector({kLeft, kRight}),
                    parts = "ebs_ObjectList " + localDetector({kLeft}) + localDetector({kRight}) + "end_of_list ";
  expectEyes(process(older(both + parts)).spatialGraph(epi_MAIN_SPATIAL_GRAPH), 3);
  EXPECT_THAT(ert_messageOf([&] { process(older(kRefGraph)); }),
              HasSubstr("Invalid detector object (egp_SpatialGraph)"));
  EXPECT_THAT(ert_messageOf([&] { process(older("")); }), HasSubstr("Incorrect detector attached 'ebs_ObjectList'"));
  EXPECT_THAT(ert_messageOf([&] { process(landmarker("NULL ")); }), HasSubstr("detector is missing"));
}
