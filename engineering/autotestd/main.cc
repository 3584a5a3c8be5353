#include "engineering/autotestd/daemon.h"
#include "engineering/autotestd/daemon_log.h"

int main() {
  autotestd::logcatCapture("/data/logcat.log");
  autotestd::autotest_main();
}
