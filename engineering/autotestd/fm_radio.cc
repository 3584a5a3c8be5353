#include <fcntl.h>
#include <unistd.h>

#include <algorithm>
#include <array>
#include <atomic>

#include "engineering/autotestd/audio.h"
#include "engineering/autotestd/commands.h"
#include "engineering/autotestd/daemon_log.h"
#include "engineering/autotestd/switch.h"
#include "engineering/autotestd/test_results.h"
#include "engineering/little_endian.h"
#include "platform/device.h"

// Command 13: the FM receiver. Frequencies count in 100 kHz. The functions give 0, or what went wrong.
namespace autotestd {
namespace {

constexpr int kLowest = 875, kHighest = 1080;
constexpr int kWeak = 106;  // signals from this value on: it is the distance below 0 dBm

enum RadioRequest : unsigned long {
  kPowerUp = 0xC004F500,
  kPowerDown = 0xC004F501,
  kTune = 0xC004F502,
  kSeek = 0xC004F503,
  kStatus = 0xC004F547,
};

std::atomic<int> device = -1;

// A 32-bit 0, then the frequency.
int requestRadio(RadioRequest request, int frequency) {
  std::array<uint8_t, 8> record = {};
  put_le32(&record[4], static_cast<uint32_t>(frequency));
  return platform::DeviceRequest(device, request, record.data());
}

bool openDevice() {
  if (device < 0) device = open(platform::DevicePath("/dev/fm").c_str(), O_RDWR | O_CLOEXEC);
  if (device < 0) logError("open err! fd = %d", device.load());
  return device >= 0;
}

// Also switches off what a daemon before this one has left on.
int Radio_Close() {
  if (!openDevice()) return -1;
  audioCtrlWrite("handleFm=0");
  const int result = requestRadio(kPowerDown, 0);
  if (result < 0) logError("power down err! ret = %d", result);
  close(device);
  device = -1;
  return std::min(result, 0);
}
Switch radio(Radio_Close);

// A receiver that is on already stays so, for its next frequency.
int Radio_Open(int frequency) {
  if (frequency < kLowest || frequency > kHighest) {
    logError("invalid freq! freq = %d", frequency);
    return -1;
  }
  if (device >= 0) return 0;
  if (!openDevice()) return -1;
  if (const int result = requestRadio(kPowerUp, frequency); result < 0) {
    logError("power up err! ret = %d", result);
    Radio_Close();
    return result;
  }
  audioCtrlWrite("test_stream_route=4");
  return 0;
}

int Radio_Tune(int frequency) {
  const int result = requestRadio(kTune, frequency);
  if (result >= 0) return 0;
  logError("tune err! freq = %d, ret = %d", frequency, result);
  return result;
}

int Radio_Play(int frequency) {
  if (const int result = Radio_Tune(frequency); result < 0) return result;
  audioCtrlWrite("handleFm=1");
  audioCtrlWrite("connect=16777216;FM_Volume=11");
  return 0;
}

int playStation(int frequency) {
  if (Radio_Open(frequency) < 0) return -1;
  if (Radio_Play(frequency) == 0) return 0;
  Radio_Close();
  return -1;
}

// Upwards from the given frequency to the next station.
int Radio_Seek(int* frequency) {
  std::array<uint8_t, 8> record = {};
  record[4] = 1;
  put_le16(&record[6], static_cast<uint16_t>(*frequency));
  const int result = platform::DeviceRequest(device, kSeek, record.data());
  if (result < 0) {
    logError("tune err! freq = %d, ret = %d", *frequency, result);
    return result;
  }
  *frequency = get_le16(&record[6]);
  return 0;
}

// Status, signal and frequency come back, 32 bits each.
int Radio_CheckStatus(int* rssi) {
  std::array<uint8_t, 12> record = {};
  const int result = platform::DeviceRequest(device, kStatus, record.data());
  if (result < 0) {
    logError("get status err! ret = %d", result);
    return result;
  }
  *rssi = static_cast<int>(get_le32(&record[4]));
  return 0;
}

// Finds the first station above the given frequency whose signal is strong.
int fmSeekScan(FmStation* station) {
  int weak = 0;
  for (int last = 0; last < station->frequency && station->frequency < kHighest;) {
    last = station->frequency;
    ++station->frequency;
    const int result = Radio_Seek(&station->frequency);
    logInfo("seek channels, ret: %d, current freq: %d, last freq: %d", result, station->frequency, last);
    if (result < 0 || station->frequency <= last) {
      logError("seek channels stop: [%d]", result);
      continue;
    }
    if (Radio_Tune(station->frequency) < 0 || Radio_CheckStatus(&station->rssi) < 0) continue;
    if (station->rssi < kWeak) {
      logInfo("seek channels success: [%d]: freq:%d rssi:%d", weak, station->frequency, station->rssi);
      return 0;
    }
    logInfo("Num++: [%d]: freq:%d rssi:%d", ++weak, station->frequency, station->rssi);
  }
  logInfo("status: %d freq: %d rssi: %d", kFail, station->frequency, station->rssi);
  return -1;
}

// Plays the first strong station for a moment. The radio is off afterwards in any case.
int fmAutoTest(FmStation* station) {
  if (radio.on([&] { return Radio_Open(station->frequency); }) < 0) return -1;
  const bool played =
      Radio_Tune(station->frequency) == 0 && fmSeekScan(station) == 0 && Radio_Play(station->frequency) == 0;
  return radio.off() == 0 && played ? 0 : -1;
}

}  // namespace

int testFM(const Payload& data, std::span<uint8_t>) {
  logInfo("data[0] = %d", data[0]);
  switch (data[0]) {
    case 1:
      return radio.on([&] { return playStation(data[1] << 16 | data[2] << 8 | data[3]); });
    case 2:
      return radio.off() == 0 ? 0 : -1;
    case kInteractive: {
      found_station = {kLowest, 0};
      const int result = fmAutoTest(&found_station);
      setResult(kFmResult, result == 0 ? kPass : kFail);
      logInfo("status = %d, freq = %d, rssi = %d", getResult(kFmResult), found_station.frequency, found_station.rssi);
      return result;
    }
    default:
      return 0;
  }
}

}  // namespace autotestd
