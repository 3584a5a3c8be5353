#pragma once

namespace autotestd {

// Prepares the handset, connects to the engineering daemon and runs the test commands of the PC that come through it,
// until SIGHUP, SIGINT, SIGABRT or SIGTERM ends the daemon.
[[noreturn]] void autotest_main();

}  // namespace autotestd
