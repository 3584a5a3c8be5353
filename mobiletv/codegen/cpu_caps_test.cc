#include "mobiletv/codegen/cpu_caps.h"

#include <gtest/gtest.h>
#include <signal.h>
#include <sys/wait.h>
#include <unistd.h>

#include "platform/log_lines.h"

namespace {

// Whether a process of its own survives a NEON instruction.
bool has_neon() {
  const pid_t child = fork();
  if (child == 0) {
    signal(SIGILL, SIG_DFL);
    asm volatile(".fpu neon\n\tvadd.i16 q0, q0, q0" ::: "d0", "d1");
    _exit(0);
  }
  int status;
  waitpid(child, &status, 0);
  return WIFEXITED(status);
}

TEST(CpuCaps, AreThoseOfTheProcessorAndLogged) {
  const bool neon = has_neon();
  EXPECT_EQ(neon ? 35u : 3u, code_cpu_caps);  // set while the program was loaded
  platform::TakeLogLines();
  EXPECT_EQ(code_cpu_caps, detect_cpu_caps());
  const auto lines = platform::TakeLogLines();
  ASSERT_EQ(1u, lines.size());
  EXPECT_EQ(std::string("detected CPU capacity = 0x") + (neon ? "23" : "3"),
            lines[0].text.substr(0, lines[0].text.find('\r')));
}

// The Java machine turns null pointers into exceptions in handlers of its own.
TEST(CpuCaps, LeaveSignalHandlersAlone) {
  static const auto handler = [](int) {};
  for (int number : {SIGILL, SIGSEGV}) signal(number, handler);
  detect_cpu_caps();
  for (int number : {SIGILL, SIGSEGV}) EXPECT_EQ(+handler, signal(number, SIG_DFL)) << number;
}

}  // namespace
