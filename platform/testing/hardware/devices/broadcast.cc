#include "platform/testing/hardware/devices/broadcast.h"

#include <algorithm>
#include <fstream>
#include <iterator>

#include "platform/device.h"
#include "platform/testing/hardware/devices/script.h"

bool platform::IsOnAir(int frequency_khz) {
  const std::vector<std::string> lines = ScriptLines("tuner");
  return std::count(lines.begin(), lines.end(), "channel " + std::to_string(frequency_khz)) > 0;
}

std::string platform::LoadBroadcast(int frequency_khz) {
  std::ifstream file(DevicePath("/script/" + std::to_string(frequency_khz) + ".ts"), std::ios::binary);
  if (!file) file.open(DevicePath("/script/tuner.ts"), std::ios::binary);
  std::string contents((std::istreambuf_iterator<char>(file)), {});
  contents.resize(contents.size() / kPacketSize * kPacketSize);
  if (contents.empty()) contents = std::string("\x47\x1F\xFF\x10", 4) + std::string(kPacketSize - 4, '\xFF');
  return contents;
}
