#include <signal.h>
#include <sys/stat.h>
#include <unistd.h>

#include "engineering/cplogd/daemon_log.h"
#include "engineering/cplogd/log_config.h"
#include "engineering/cplogd/log_controller.h"
#include "engineering/switched_on.h"

static volatile sig_atomic_t end_signal;

// They are held back but for the moments in which the loop waits.
static void catch_end_signals() {
  const sigset_t signals = end_signals();
  sigprocmask(SIG_BLOCK, &signals, nullptr);
  for (int number = 1; number < NSIG; ++number) {
    if (sigismember(&signals, number) == 1) signal(number, [](int caught) { end_signal = caught; });
  }
}

// Collects the logs of the handset's communication processors.
//   cplogd [-s] [-m PATH]    -s: below a folder "tarn" of the medium; -m: where the memory card is mounted
int main(int argc, char** argv) {
  umask(0);
  cplogd::LogConfig config;
  cplogd::LogController controller;
  info_log("cplogd start ID=%u/%u, GID=%u/%u", getuid(), geteuid(), getgid(), getegid());
  const int result = config.read_config(argc, argv);
  if (result < 0) return result;
  signal(SIGPIPE, SIG_IGN);
  catch_end_signals();
  if (controller.init(config) < 0) return 2;
  while (!end_signal) controller.multiplexer().run_once();
  return 128 + end_signal;  // the logs are written, and the modem captures no more, when the controller is gone
}
