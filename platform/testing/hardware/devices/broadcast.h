#pragma once

#include <string>

// What the tuners receive. /script/tuner: "channel KILOHERTZ" for each frequency with a signal. Its stream is
// /script/KILOHERTZ.ts or, without that, /script/tuner.ts over and over, or packets without contents.
namespace platform {

constexpr int kPacketSize = 188;

bool IsOnAir(int frequency_khz);
std::string LoadBroadcast(int frequency_khz);  // whole packets, one at least

}  // namespace platform
