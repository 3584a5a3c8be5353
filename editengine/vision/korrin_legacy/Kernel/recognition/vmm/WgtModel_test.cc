#include "recognition/vmm/WgtModel.h"

#include "cues/evc/FloatCue.h"
#include "foundation/ebs/BoxedValues.h"
#include "foundation/ebs/ObjectTest.h"
#include "recognition/vmm/Library.h"

namespace {

using testing::HasSubstr;

// Cues on a line, the more alike, the nearer they are.
class Distance : public evc_Relator {
 public:
  float sim(const evc_Cue& cue1A, const evc_Cue& cue2A) const override {
    return 1 - std::fabs(place(cue1A) - place(cue2A));
  }
  static float place(const evc_Cue& cueA) { return dynamic_cast<const evc_FloatCue&>(cueA).vecE[0]; }
};

evc_FloatCue at(float placeA) {
  evc_FloatCue cue;
  cue.vecE = {placeA};
  return cue;
}

class WgtModel : public testing::Test {
 protected:
  WgtModel() {
    vmm_initLib();
    managerE.relatorE.share(ert_make<Distance>());
    managerE.normExpE = 4;
  }
  vmm_WgtModelManager managerE;
  vmm_WgtModel modelE;
};

TEST_F(WgtModel, GrowsAndShrinks) {
  managerE.maxSizeE = 2;
  EXPECT_TRUE(managerE.accept("a", at(0.2), modelE));
  EXPECT_FLOAT_EQ(managerE.compare(at(0.2), modelE), 1);  // the first one counts
  EXPECT_TRUE(managerE.accept("b", at(0.4), modelE));
  EXPECT_FALSE(managerE.accept("c", at(0.5), modelE));  // full, and counts no more than the others
  EXPECT_TRUE(managerE.accept("a", at(0.3), modelE));   // takes the place of its own key alone
  EXPECT_EQ(modelE.numberOfEntries(), 2);
  EXPECT_FLOAT_EQ(Distance::place(modelE.cue("a")), 0.3);
  EXPECT_THAT(ert_messageOf([&] { managerE.accept("no key", at(0), modelE); }), HasSubstr("space"));

  modelE.wgtVec({2, 1});
  EXPECT_TRUE(managerE.shrink(1, modelE));
  EXPECT_EQ(modelE.key(0), "a");
  EXPECT_FALSE(managerE.shrink(1, modelE));

  managerE.maxSizeE = 100;
  vmm_WgtModel other;
  EXPECT_FALSE(managerE.acceptAll(other, modelE));
  const ebs_String key = managerE.accept(at(0.9), modelE);
  EXPECT_TRUE(modelE.contains(key));
  EXPECT_NE(modelE.newKey(), key);
}

// The weights solve one linear equation: the mean power of the similarities is that of the target.
TEST_F(WgtModel, RejectsDownToTheTarget) {
  for (const float place : {0.0f, 0.1f, 0.3f, 0.6f}) managerE.accept(at(place), modelE);
  managerE.rejectTargetSimE = ebs_FloatObj(0.7);
  const evc_FloatCue stranger = at(0.55);
  EXPECT_GT(managerE.compare(stranger, modelE), 0.7);
  EXPECT_TRUE(managerE.reject(stranger, modelE));
  EXPECT_GT(modelE.wgtVec().min(), 0.01);
  EXPECT_NEAR(managerE.compare(stranger, modelE), 0.7, 1e-5);
  EXPECT_FALSE(managerE.reject(stranger, modelE) && managerE.compare(stranger, modelE) > 0.7001);
}

TEST(LogSizeMap, IsTurnedBack) {
  const vcv_LogSizeMap map{100, 0.1f, 0.1f, 0.2f, 0.8f};
  EXPECT_NO_THROW(map.checkConsistency("-"));
  for (const double size : {1, 10, 1000}) {
    for (float sim = 0; sim <= 1; sim += 0.05f) EXPECT_NEAR(map.inverse(map.map(sim, size), size), sim, 1e-5);
  }
  EXPECT_FLOAT_EQ(map.map(0.5, 10), 0.5);
  EXPECT_FLOAT_EQ(map.map(0.5, 1000), 0.4);
  vmm_initLib();
  vmm_LogSizeSimMap wrong;
  wrong.mapE.aE = 1;
  EXPECT_THAT(ert_messageOf([&] { ebs_streamOf(wrong, esm_IO_TEXT); }), HasSubstr("tMaxE + aE > 1.0"));
}

}  // namespace
