#include <stdlib.h>

#include "engineering/autotestd/daemon.h"
#include "engineering/autotestd/daemon_log.h"

int main() {
  autotestd::logcatCapture("/data/logcat.log");
  // The key thread runs until the end: what it uses must not be destroyed before.
  quick_exit(autotestd::autotest_main() == 0 ? EXIT_SUCCESS : EXIT_FAILURE);
}
