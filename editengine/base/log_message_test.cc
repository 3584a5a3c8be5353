#include "base/log_message.h"

#include <gtest/gtest.h>

#include "platform/log_lines.h"

namespace {

TEST(LogMessage, WritesOneLineAtThePriorityOfItsSeverity) {
  const struct {
    const char* file;
    int severity;
    const char* text;
    int priority;
  } cases[] = {
      {"a/b/c.cc", LOG_ERROR, "c.cc:7 x\n", ANDROID_LOG_ERROR},
      {"c.cc", LOG_VERBOSE1, "c.cc:7 x\n", ANDROID_LOG_DEBUG},
      {"a/", 5, ":7 x\n", ANDROID_LOG_FATAL},  // above fatal: does not end the process
      {"a/b", -9, "b:7 x\n", ANDROID_LOG_VERBOSE},
  };
  for (const auto& c : cases) {
    platform::TakeLogLines();
    testing::internal::CaptureStderr();
    LogMessage(c.file, 7, "native", c.severity).stream() << "x";
    EXPECT_NE(testing::internal::GetCapturedStderr().find(std::string("native : ") + c.text), std::string::npos);
    const auto lines = platform::TakeLogLines();
    ASSERT_EQ(lines.size(), 1u);
    EXPECT_EQ(lines[0].text, c.text);
    EXPECT_EQ(lines[0].priority, c.priority);
  }
}

TEST(LogMessageDeathTest, FatalRecordsEndTheProcess) {
  EXPECT_EXIT(CHECK(1 + 1 == 3) << "more", testing::KilledBySignal(SIGABRT),
              "native : log_message_test.cc:[0-9]+ Check failed: 1 \\+ 1 == 3 more\n.*terminating");
  EXPECT_EXIT(RawLog(LOG_FATAL, "a/b.cc", 3, "%s", std::string(2000, 'y').c_str()), testing::KilledBySignal(SIGABRT),
              "^\\[b.cc : 3\\] RAW: y{1008}([^y]|$)");
}

}  // namespace
