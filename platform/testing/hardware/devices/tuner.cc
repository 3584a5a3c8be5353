#include <string.h>
#include <tunerkit/mtv_hal.h>

#include <algorithm>
#include <atomic>
#include <chrono>
#include <fstream>
#include <iterator>
#include <mutex>
#include <thread>

#include "platform/device.h"
#include "platform/testing/hardware/devices/module.h"
#include "platform/testing/hardware/devices/script.h"

// /script/tuner: "channel KILOHERTZ" for each frequency with a signal; "signal LOCK LEVEL BER C/N PER RSSI". The stream
// is /script/tuner.ts over and over, or packets without contents.
namespace {

constexpr int kPacketSize = 188;

using Clock = std::chrono::steady_clock;

std::mutex mutex;
bool open_, powered, locked, streaming;
std::string stream;
size_t position;
Clock::time_point measured_from = Clock::now();

std::atomic<void (*)()> timer_handler;
std::atomic<uint32_t> periodic_jobs;
std::atomic<bool> timer_runs;
platform::ModuleThread& timer = *new platform::ModuleThread;  // never destroyed: it may run until the process ends

std::string LoadStream() {
  std::ifstream file(platform::DevicePath("/script/tuner.ts"), std::ios::binary);
  std::string contents((std::istreambuf_iterator<char>(file)), {});
  contents.resize(contents.size() / kPacketSize * kPacketSize);
  if (contents.empty()) contents = std::string("\x47\x1F\xFF\x10", 4) + std::string(kPacketSize - 4, '\xFF');
  return contents;
}

void Tick() {
  periodic_jobs |= MTV_PERIODIC_SIGNAL_INFO;
  if (void (*handler)() = timer_handler) handler();
  timer.Post(1000, Tick);
}

}  // namespace

int MtvHAL_OpenDevice() {
  std::lock_guard<std::mutex> lock(mutex);
  platform::RecordCall("tuner open");
  open_ = platform::IsPresent("tuner");
  return open_ ? 0 : -1;
}

int MtvHAL_CloseDevice() {
  std::lock_guard<std::mutex> lock(mutex);
  platform::RecordCall("tuner close");
  open_ = false;
  return 0;
}

int MtvHAL_Start(int mode) {
  std::lock_guard<std::mutex> lock(mutex);
  platform::RecordCall("tuner start %d", mode);
  powered = open_;
  return powered ? 0 : -1;
}

int MtvHAL_End() {
  std::lock_guard<std::mutex> lock(mutex);
  platform::RecordCall("tuner end");
  powered = locked = streaming = false;
  return 0;
}

int MtvHAL_IsDevicePowerOn() {
  std::lock_guard<std::mutex> lock(mutex);
  return powered;
}

int MtvHAL_ScanChannel(int, int, int frequency_khz, int subchannel) {
  std::lock_guard<std::mutex> lock(mutex);
  platform::RecordCall("tuner scan %d %d", frequency_khz, subchannel);
  const std::vector<std::string> lines = platform::ScriptLines("tuner");
  locked = powered && std::count(lines.begin(), lines.end(), "channel " + std::to_string(frequency_khz)) > 0;
  return locked ? 0 : MTV_CHANNEL_NOT_DETECTED;
}

int MtvHAL_GetState(int32_t* state) {
  std::lock_guard<std::mutex> lock(mutex);
  *state = locked ? MTV_STATE_LOCKED : 0;
  return 0;
}

int MtvHAL_GetSignalInfo(MtvSignalInfo* info, int) {
  std::lock_guard<std::mutex> lock(mutex);
  if (!powered) return -1;
  const std::string values = platform::ScriptValue("tuner", "signal", "1 3 0 20 0 -60");
  return sscanf(values.c_str(), "%d %d %d %d %d %d", &info->lock, &info->antenna_level, &info->bit_error_rate,
                &info->carrier_to_noise, &info->packet_error_rate, &info->rssi) == 6
             ? 0
             : -1;
}

int MtvHAL_StartTS() {
  std::lock_guard<std::mutex> lock(mutex);
  platform::RecordCall("tuner stream on");
  if (!powered) return -1;
  streaming = true;
  stream = LoadStream();
  position = 0;
  if (!timer_runs.exchange(true)) {
    timer.Begin();
    std::thread([] { timer.Run(); }).detach();
    timer.Post(1000, Tick);
  }
  return 0;
}

int MtvHAL_StopTS() {
  std::lock_guard<std::mutex> lock(mutex);
  platform::RecordCall("tuner stream off");
  streaming = false;
  return 0;
}

int MtvHAL_ReadTS(uint8_t* buffer, int size, int* length) {
  std::lock_guard<std::mutex> lock(mutex);
  *length = 0;
  if (!streaming || !locked) return 0;
  *length = std::min<size_t>(size / kPacketSize * kPacketSize, stream.size() - position);
  memcpy(buffer, stream.data() + position, *length);
  position = (position + *length) % stream.size();
  return 0;
}

int MtvHAL_TimeElapse(int restart) {
  std::lock_guard<std::mutex> lock(mutex);
  const auto elapsed = std::chrono::duration_cast<std::chrono::milliseconds>(Clock::now() - measured_from);
  if (restart) measured_from = Clock::now();
  return static_cast<int>(elapsed.count());
}

void def_dm_timer(void (*handler)()) { timer_handler = handler; }
void suspend_dm_timer() {
  if (timer_runs.exchange(false)) timer.End();
}
uint32_t get_periodic_debug_info_mask() { return periodic_jobs; }
void clear_periodic_debug_info_mask() { periodic_jobs = 0; }
