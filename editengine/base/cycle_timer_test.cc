#include "base/cycle_timer.h"

#include <gtest/gtest.h>
#include <time.h>
#include <unistd.h>

namespace {

TEST(CycleTimerTest, AddsUpTheTimesBetweenStartAndStop) {
  EXPECT_NEAR(GetCurrentTimeNanos() / 1e9, time(nullptr), 2);

  CycleTimer timer;
  for (int i = 0; i < 2; ++i) {
    timer.Start();
    usleep(20'000);
    EXPECT_GE(timer.ElapsedSeconds(), (i + 1) * 0.02);
    timer.Stop();
  }
  const double stopped = timer.ElapsedSeconds();
  usleep(1000);
  timer.Stop();
  EXPECT_EQ(timer.ElapsedSeconds(), stopped);
}

}  // namespace
