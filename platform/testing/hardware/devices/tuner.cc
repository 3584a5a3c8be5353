/*
 * Plays both tuner kits with one Tuner object for each, to which the C functions pass their calls.
 * Start needs an open device, and a scan or a stream needs a started one; reading then repeats the
 * broadcast of the locked frequency. The first kit also has a timer thread, begun with a stream,
 * that calls the program's handler about once a second.
 */
#include <string.h>
#include <tunerkit/mtv23x_hal.h>
#include <tunerkit/mtv_hal.h>

#include <algorithm>
#include <atomic>
#include <chrono>
#include <mutex>
#include <thread>

#include "platform/testing/hardware/devices/broadcast.h"
#include "platform/testing/hardware/devices/module.h"
#include "platform/testing/hardware/devices/script.h"

// The two tuner kits. What is on the air: broadcast.h. /script/tuner: "signal LOCK LEVEL BER C/N PER RSSI".
// /script/mtv23x: "quality PERCENT"; without this file there is no MTV23x.
namespace {

using Clock = std::chrono::steady_clock;

// The state of one receiver, under one mutex so that one thread may read the stream while another
// controls it. A read gives bytes only while streaming_ is set and a frequency is locked.
class Tuner {
 public:
  explicit Tuner(const char* name) : name_(name) {}

  int Open(bool is_present) {
    const std::lock_guard lock(mutex_);
    platform::RecordCall("%s open", name_);
    open_ = is_present;
    return open_ ? 0 : -1;
  }
  int Close() {
    const std::lock_guard lock(mutex_);
    platform::RecordCall("%s close", name_);
    open_ = false;
    return 0;
  }
  int Start(int mode) {
    const std::lock_guard lock(mutex_);
    platform::RecordCall("%s start %d", name_, mode);
    // On a closed tuner this also takes away the power that an earlier Start gave.
    powered_ = open_;
    return powered_ ? 0 : -1;
  }
  int End() {
    const std::lock_guard lock(mutex_);
    platform::RecordCall("%s end", name_);
    powered_ = streaming_ = false;
    frequency_ = 0;
    return 0;
  }
  int ScanChannel(int frequency_khz, int subchannel) {
    const std::lock_guard lock(mutex_);
    platform::RecordCall("%s scan %d %d", name_, frequency_khz, subchannel);
    // A scan that finds nothing gives up the channel locked before.
    frequency_ = powered_ && platform::IsOnAir(frequency_khz) ? frequency_khz : 0;
    return frequency_ ? 0 : MTV_CHANNEL_NOT_DETECTED;
  }
  int StartTS() {
    const std::lock_guard lock(mutex_);
    platform::RecordCall("%s stream on", name_);
    if (!powered_) return -1;
    streaming_ = true;
    // Loaded for the frequency locked now; a later scan does not change these bytes until the next
    // StartTS.
    stream_ = platform::LoadBroadcast(frequency_);
    position_ = 0;
    return 0;
  }
  int StopTS() {
    const std::lock_guard lock(mutex_);
    platform::RecordCall("%s stream off", name_);
    streaming_ = false;
    return 0;
  }
  int ReadTS(uint8_t* buffer, int size, int* length) {
    const std::lock_guard lock(mutex_);
    *length = 0;
    // No stream or no channel is a success with length 0, not an error.
    if (!streaming_ || !frequency_) return 0;
    *length = std::min<size_t>(size / platform::kPacketSize * platform::kPacketSize, stream_.size() - position_);
    // The length is the buffer's size rounded down to whole packets, or the rest of the stream if
    // that is less. Were kPacketSize 188, a buffer of 1000 bytes would get 940.
    memcpy(buffer, stream_.data() + position_, *length);
    position_ = (position_ + *length) % stream_.size();
    return 0;
  }

  bool IsPowered() { return Locked(powered_); }
  bool IsStreaming() { return Locked(streaming_); }
  bool HasChannel() { return Locked(frequency_) != 0; }

 private:
  // Takes a reference so that the state is read under the lock; a parameter by value would be
  // copied before it.
  template <typename T>
  T Locked(const T& state) {
    const std::lock_guard lock(mutex_);
    return state;
  }

  const char* const name_;
  std::mutex mutex_;
  bool open_ = false, powered_ = false, streaming_ = false;
  int frequency_ = 0;  // that is locked; 0: none
  std::string stream_;
  size_t position_ = 0;
};

// Never destroyed: threads may read until the process ends.
Tuner& tuner = *new Tuner("tuner");
Tuner& mtv23x = *new Tuner("mtv23x");

std::mutex clock_mutex;
Clock::time_point measured_from = Clock::now();

std::atomic<void (*)()> timer_handler;
std::atomic<uint32_t> periodic_jobs;
std::atomic<bool> timer_runs;
platform::ModuleThread& timer = *new platform::ModuleThread;  // never destroyed either

void Tick() {
  // Set before the handler runs, so that a handler that asks for the mask finds the bit.
  periodic_jobs |= MTV_PERIODIC_SIGNAL_INFO;
  // Loaded once, so that the pointer tested is the one called, even if def_dm_timer changes it
  // meanwhile.
  if (void (*handler)() = timer_handler) handler();
  // Posted after the handler, so its running time adds to the second between ticks.
  timer.Post(1000, Tick);
}

}  // namespace

int MtvHAL_OpenDevice() { return tuner.Open(platform::IsPresent("tuner")); }
int MtvHAL_CloseDevice() { return tuner.Close(); }
int MtvHAL_Start(int mode) { return tuner.Start(mode); }
int MtvHAL_End() { return tuner.End(); }
int MtvHAL_IsDevicePowerOn() { return tuner.IsPowered(); }
int MtvHAL_ScanChannel(int, int, int frequency_khz, int subchannel) {
  return tuner.ScanChannel(frequency_khz, subchannel);
}

int MtvHAL_GetState(int32_t* state) {
  *state = tuner.HasChannel() ? MTV_STATE_LOCKED : 0;
  return 0;
}

int MtvHAL_GetSignalInfo(MtvSignalInfo* info, int) {
  if (!tuner.IsPowered()) return -1;
  // Without a "signal" line the reception is good: locked, level 3, no errors, RSSI -60. A line
  // with fewer than six numbers makes the call fail.
  const std::string values = platform::ScriptValue("tuner", "signal", "1 3 0 20 0 -60");
  return sscanf(values.c_str(), "%d %d %d %d %d %d", &info->lock, &info->antenna_level, &info->bit_error_rate,
                &info->carrier_to_noise, &info->packet_error_rate, &info->rssi) == 6
             ? 0
             : -1;
}

int MtvHAL_StartTS() {
  if (tuner.StartTS() != 0) return -1;
  // Only the caller that turns the flag on makes the thread. StopTS leaves it running, so later
  // streams find it there.
  if (!timer_runs.exchange(true)) {
    timer.Begin();
    // Detached, as End waits for Run and nothing has to join.
    std::thread([] { timer.Run(); }).detach();
    timer.Post(1000, Tick);
  }
  return 0;
}

int MtvHAL_StopTS() { return tuner.StopTS(); }
int MtvHAL_ReadTS(uint8_t* buffer, int size, int* length) { return tuner.ReadTS(buffer, size, length); }

// Gives the milliseconds since the last restart, or since the program's start before any. The
// clock is the scripted one: setting "ahead 5" meanwhile adds 5000.
int MtvHAL_TimeElapse(int restart) {
  const std::lock_guard lock(clock_mutex);
  const auto elapsed = std::chrono::duration_cast<std::chrono::milliseconds>(Clock::now() - measured_from);
  if (restart) measured_from = Clock::now();
  return static_cast<int>(elapsed.count());
}

void def_dm_timer(void (*handler)()) { timer_handler = handler; }
void suspend_dm_timer() {
  // Must not be called from the handler, as End would wait for the very job that runs it. The next
  // StartTS may begin the timer again.
  if (timer_runs.exchange(false)) timer.End();
}
uint32_t get_periodic_debug_info_mask() { return periodic_jobs; }
void clear_periodic_debug_info_mask() { periodic_jobs = 0; }

// An empty script file counts as no device, too.
int MTV23xHAL_OpenDevice() { return mtv23x.Open(!platform::ScriptLines("mtv23x").empty()); }
int MTV23xHAL_CloseDevice() { return mtv23x.Close(); }
int MTV23xHAL_Start(int mode) { return mtv23x.Start(mode); }
int MTV23xHAL_End() { return mtv23x.End(); }
int MTV23xHAL_ScanChannel(int, int, int frequency_khz, int subchannel) {
  return mtv23x.ScanChannel(frequency_khz, subchannel);
}

int MTV23xHAL_GetSignalInfo(Mtv23xSignalInfo* info) {
  if (!mtv23x.IsPowered()) return -1;
  // Not tied to a locked channel; power is enough.
  info->signal_quality = std::stoi(platform::ScriptValue("mtv23x", "quality", "0"));
  return 0;
}

// Starts no timer, unlike the first kit's.
int MTV23xHAL_StartTS() { return mtv23x.StartTS(); }
int MTV23xHAL_StopTS() { return mtv23x.StopTS(); }
int MTV23xHAL_IsTSStarted() { return mtv23x.IsStreaming(); }
int MTV23xHAL_ReadTS(uint8_t* buffer, int size, int* length) { return mtv23x.ReadTS(buffer, size, length); }
