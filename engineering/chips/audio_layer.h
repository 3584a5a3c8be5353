#pragma once

#include <sys/types.h>

#include <optional>
#include <string>

// What the programs have of the handset's audio layer, which plays, records and switches.
namespace chips {

// Sends one message of key=value pairs. While the pipe is full it waits, a second at most. Tells the program of each
// try that failed, with errno, and whether that was the last one; without an audio layer the first is.
void writeAudioPipe(const std::string& message, void (*failed)(ssize_t result, bool is_last));

inline constexpr char kHeadsetSwitch[] = "/sys/class/switch/h2w/state";

// What is plugged in: 0 nothing, 1 a headset, 2 one without a microphone. Nothing, with errno, when the switch cannot
// be read.
std::optional<int> headsetState();

}  // namespace chips
