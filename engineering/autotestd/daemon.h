#pragma once

namespace autotestd {

// Prepares the handset, connects to the engineering daemon and runs the test commands of the PC that come through it,
// until SIGHUP, SIGINT, SIGABRT or SIGTERM ends the daemon. Returns -1 when the preparation failed.
int autotest_main();

// Keeps the handset awake, stops the Android framework, which is not started again, loads the test driver and begins to
// read the keys. 0 on success.
int test_Init();
int test_Deinit();

}  // namespace autotestd
