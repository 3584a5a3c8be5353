#include "cues/evc/IdCue.h"
#include "cues/evc/Library.h"
#include "foundation/ebs/ObjectTest.h"

namespace {

using testing::HasSubstr;

// Cues are as alike as their numbers.
class NumberCue : public evc_Cue {
 public:
  explicit NumberCue(float numberA) : numberE(numberA) {}
  int32 formatId() const override { return 7; }

 protected:
  float similarity(const evc_Cue& cueA) const override {
    return 1 - std::abs(numberE - dynamic_cast<const NumberCue&>(cueA).numberE);
  }

 private:
  float numberE;
};

TEST(IdCue, LetsTheCueInsideAnswer) {
  evc_initLib();
  ebs_testLibrary("evc");
  evc_IdCue a, b;
  EXPECT_THAT(ert_messageOf([&] { a.formatId(); }), HasSubstr("no object is referenced"));
  a.cueRefE.share(ert_make<NumberCue>(0.5));
  b.cueRefE.share(ert_make<NumberCue>(0.25));
  EXPECT_EQ(a.formatId(), 7);
  EXPECT_EQ(a.sim(b), 0.75);
  EXPECT_EQ(evc_Relator().sim(a, NumberCue(1)), 0.5);
  ets_Float2DVec displacement;
  EXPECT_THAT(ert_messageOf([&] { a.disp(b, displacement); }),
              HasSubstr("ert_NotImplementedError float evc_Cue::disp( const evc_Cue& cueA"));
}

}  // namespace
