#pragma once

namespace factorymenu {

// What a test, or a wait for the operator, ends with. The result files hold the first three.
enum Verdict { kNoVerdict = 0, kPass = 1, kFail = 2, kNextOrBack = 4, kVolumeUpPressed = 5 };

}  // namespace factorymenu
