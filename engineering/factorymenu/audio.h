#pragma once

#include "engineering/factorymenu/verdict.h"

// Tests of the audio paths and the FM radio.
namespace factorymenu {

Verdict test_mainloop_start();
Verdict test_assisloop_start();
Verdict test_receiver_start();
Verdict test_headset_start();
Verdict test_fm_start();

}  // namespace factorymenu
