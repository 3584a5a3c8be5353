#include "tracking/epi/VisualCueCnv.h"

#include "cues/egc/GaborTest.h"
#include "cues/egc/JetArrays.h"
#include "cues/egc/Trafos.h"
#include "cues/evc/IdCue.h"
#include "foundation/ebs/ObjectTest.h"
#include "mathematics/egp/TestGraph.h"
#include "tracking/epi/Library.h"

// Each landmark gets the jet of its place, which moves along with the image.
TEST(VisualCueCnv, DescribesAFaceByItsLandmarks) {
  epi_initLib();
  epi_VisualCueCnv converter;
  converter.trafoRefE.share(egc_createTrafo(egc_APhCue::staticClassId(), egc_testParam(), 2));
  const auto cuesOf = [&](int32 idA, float shiftA) {
    epi_CommonDCR carrier;
    egc_testTexture(64, shiftA, 0) >> carrier;
    carrier.setImageID(idA);
    carrier.set(epi_MAIN_SPATIAL_GRAPH, egp_testGraph({{20 + shiftA, 20, 0}, {36 + shiftA, 40, 0}}));
    return converter.in(carrier).out();
  };
  const epi_CommonDCR first = cuesOf(3, 0), second = cuesOf(4, 5);
  const auto& a = first.object<evc_IdCue>(epi_MAIN_VISUAL_CUE);
  const auto& b = second.object<evc_IdCue>(epi_MAIN_VISUAL_CUE);
  EXPECT_EQ(a.idE, 3);
  EXPECT_EQ(b.idE, 4);
  ASSERT_EQ(dynamic_cast<const evc_CueCollection&>(a.cue()).size(), 2);
  EXPECT_GT(a.sim(b), 0.99);

  // Without the phases, which another cue leaves out.
  converter.outCueRefE = egc_AbsHomCueArr();
  const epi_CommonDCR third = cuesOf(5, 0);
  const auto& c = third.object<evc_IdCue>(epi_MAIN_VISUAL_CUE);
  EXPECT_EQ(dynamic_cast<const egc_AbsHomCueArr&>(c.cue()).size(), 2);

  epi_CommonDCR empty;
  egc_testTexture(64) >> empty;
  EXPECT_THAT(ert_messageOf([&] { converter.in(empty); }), testing::HasSubstr("main spatial graph missing"));
}

TEST(VisualCueCnv, ReadsOlderStreams) {
  epi_initLib();
  const ebs_ObjectPtr object = ebs_objectFrom(
      "epi_VisualCueCnv epi_VisualCueCnv version = 1.01 trafo ref = NULL out cue name = \"egc_AbsHomCueArr\"");
  EXPECT_EQ(dynamic_cast<const epi_VisualCueCnv&>(*object).outCueRefE.object<egc_AbsHomCueArr>().size(), 0);
}
