#include "recognition/vfr/LiveCheckModule.h"

#include "cues/egc/GaborTest.h"
#include "foundation/ebs/ObjectTest.h"
#include "recognition/vfr/Library.h"
#include "recognition/vfr/TestFace.h"

namespace {

// Answers each face with the next multiple of a step, and remembers the face.
class Steps : public ets_VectorMap {
 public:
  explicit Steps(float stepA) : stepE(stepA) {}
  ets_FloatVec map(const ets_FloatVec& inVecA) const override {
    faceE = inVecA;
    return {stepE * countE++, 7};
  }

  mutable ets_FloatVec faceE;

 private:
  float stepE;
  mutable int32 countE = 0;
};

TEST(vfr_LiveCheckModule, ComparesHowMuchTwoMapsSeeChange) {
  vfr_initLib();
  const vfr_TestFace portrait("astronaut");
  vfr_LiveCheckModule module;
  module.refGraphE = vfr_testReference(128);
  module.gaborParamE = egc_testParam();
  const auto confidenceOf = [&](const vfr_TestFace& faceA) {
    epi_CommonDCR carrier;
    faceA.image >> carrier;
    carrier.set(epi_MAIN_SPATIAL_GRAPH, faceA.graph);
    return module.in(carrier).out().confidence();
  };
  EXPECT_EQ(confidenceOf(portrait), 0);

  const auto maps = ert_make<ebs_ObjectSet>();
  const auto first = ert_make<Steps>(0.02f);
  maps->set(0).share(first);
  maps->set(1).share(ert_make<Steps>(0.01f));
  module.analyzerE.share(maps);
  // The variance of ten numbers in a row is 55 / 6.
  const double expected = 1 / (1 + std::exp(-(0.02 * 0.02 - 0.01 * 0.01) * 55 / 6 * 500));
  for (int32 frame = 0; frame < 12; ++frame) {
    EXPECT_NEAR(confidenceOf(portrait), frame < 9 ? 0 : expected, 1e-4) << "frame " << frame;
  }
  module.execute("reset", nullptr);
  EXPECT_EQ(confidenceOf(portrait), 0);

  // What the maps get depends on the face, not on where and how it lies in the picture.
  const ets_FloatVec face = first->faceE;
  EXPECT_EQ(face.size(), portrait.graph.nodeCount() * module.gaborParamE.size());
  EXPECT_NEAR(face.norm2(), 1, 1e-5);
  confidenceOf(portrait.turned());
  EXPECT_GT(ebs_dotProduct(face.data(), first->faceE.data(), face.size()), 0.97);

  module.bufSizeE = 1;
  EXPECT_THAT(ert_messageOf([&] { confidenceOf(portrait); }), testing::HasSubstr("must be at least 2"));
}

}  // namespace
