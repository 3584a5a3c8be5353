#pragma once

#include <string>

namespace autotestd {

// Sends one message of key=value pairs to the audio layer, which plays, records and switches.
// Without an audio layer it is lost.
void audioCtrlWrite(const std::string& message);

// The number that the headset switch shows (0 = nothing plugged in), or 255.
int headsetPlugState();

}  // namespace autotestd
