#include "foundation/ebs/Time.h"

#include <cmath>
#include <cstdlib>
#include <ctime>

#include "foundation/ebs/Test.h"
#include "foundation/ert/ErrorTest.h"
#include "foundation/esm/MemStreams.h"

namespace {

using testing::HasSubstr;

class TimeTest : public testing::Test {
 protected:
  TimeTest() {
    setenv("TZ", "CET-1CEST,M3.5.0,M10.5.0/3", 1);
    tzset();
  }
  ~TimeTest() override {
    unsetenv("TZ");
    tzset();
  }
};

std::string textOf(double secondsA) {
  ebs_String text;
  ebs_Time(secondsA).toString(text);
  return text.string();
}

TEST_F(TimeTest, IsTheLocalTimeInText) {
  EXPECT_EQ(textOf(1798254441.25), "Sat Dec 26 04:07:21.250 +0h 2026\n");
  EXPECT_EQ(textOf(1783159200), "Sat Jul  4 12:00:00.000 +1h 2026\n");
  EXPECT_EQ(textOf(1783159199.9996), "Sat Jul  4 12:00:00.000 +1h 2026\n");
  for (const double begin : {1798254441.0, 1783159200.0, -2.0}) {
    for (int32 i = 0; i < 1000; ++i) {
      const double seconds = begin + i / 1000.0;
      ASSERT_EQ(ebs_Time().time(textOf(seconds).c_str()).seconds(), seconds);
    }
  }
  EXPECT_THAT(textOf(1e18), HasSubstr("cannot be converted to a date"));
}

TEST_F(TimeTest, RefusesOtherTexts) {
  constexpr const char* kFaults[][2] = {
      {"Sat Dez 26 04:07:21.250 +0h 2026", "could not parse month of 'Sat Dez 26 04:07:21.250 +0h 2026'"},
      {"Sat Dec 26 04:07:21.250 +2h 2026", "could not parse daylight savings time indicator"},
      {"Sat Dec 26", "too short"},
  };
  for (const auto& [text, reason] : kFaults) {
    EXPECT_THAT(ert_messageOf([&] { ebs_Time().time(text); }), HasSubstr(reason));
  }
}

struct Greeting : ebs_Test {
  void run() const override { print("%s", std::string(5000, '!').c_str()); }
};

TEST(Test, ReportsWhereItIsTold) {
  const auto out = ert_make<esm_OutMemStream>(esm_IO_TEXT);
  Greeting greeting;
  greeting.setOutput(out);
  greeting.run();
  EXPECT_EQ(out->size(), 5000);
  greeting.setOutput(nullptr);
  greeting.run();
  EXPECT_EQ(out->size(), 5000);
}

}  // namespace
