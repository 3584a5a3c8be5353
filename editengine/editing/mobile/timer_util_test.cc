#include "editing/mobile/timer_util.h"

#include <android/log.h>
#include <gmock/gmock.h>

#include "platform/log_lines.h"

namespace lumora_editing_mobile {
namespace {

using testing::EndsWith;
using testing::MatchesRegex;

TEST(StageTimerSetTest, ReportsTheSpeedOfEachStage) {
  platform::TakeLogLines();
  StageTimerSet timers("Auto Enhance", 4096 * 3072);
  timers.AddTiming("filter", "look", 0.0412);
  { ScopedStageTimer timer(&timers, "filter", "vignette"); }
  { ScopedStageTimer timer(nullptr, "filter", "nothing"); }
  timers.Report();
  const auto lines = platform::TakeLogLines();
  ASSERT_EQ(lines.size(), 3u);
  EXPECT_EQ(lines[0].priority, ANDROID_LOG_INFO);
  EXPECT_THAT(lines[0].text, EndsWith("Auto Enhance filter look took 0.0412s, 291.262 MPix/s\n"));
  EXPECT_THAT(lines[1].text, MatchesRegex(".* Auto Enhance filter vignette took [-0-9.e]+s, [0-9.e+inf]+ MPix/s\n"));
  EXPECT_THAT(lines[2].text, MatchesRegex(".* Total time for Auto Enhance is [-0-9.e]+ s, [0-9.e+]+ MPix/s\n"));
}

}  // namespace
}  // namespace lumora_editing_mobile
