#include <signal.h>
#include <sys/stat.h>
#include <unistd.h>

#include "engineering/cplogd/daemon_log.h"
#include "engineering/cplogd/log_config.h"
#include "engineering/cplogd/log_controller.h"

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
  if (controller.init(config) < 0) return 2;
  controller.run();
}
