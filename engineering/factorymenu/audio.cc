#include "engineering/factorymenu/audio.h"

namespace factorymenu {

int test_mainloop_start() { return 0; }
int test_assisloop_start() { return 0; }
int test_receiver_start() { return 0; }
int test_headset_start() { return 0; }
int test_fm_start() { return 0; }

}  // namespace factorymenu
