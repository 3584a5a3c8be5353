#include "mobiletv/live/one_segment_receiver.h"

#include <fcntl.h>
#include <poll.h>
#include <unistd.h>

#include "mobiletv/base/debug_log.h"
#include "mobiletv/base/files.h"
#include "platform/device.h"

namespace {

enum ControlRequest : unsigned long {
  IOCTL_ISDBT_POWER_ON = 0x4004520A,  // uint32_t*: the country's band
  IOCTL_ISDBT_POWER_OFF = 0x520B,
  IOCTL_ISDBT_SCAN_FREQ = 0x4004520C,        // Channel*
  IOCTL_ISDBT_GET_SIGNAL_INFO = 0x80185210,  // SignalInfo*
  IOCTL_ISDBT_START_TS = 0x5211,
  IOCTL_ISDBT_STOP_TS = 0x5212,
};
enum TransportRequest : unsigned long { TSIF_START = 0xAABB, TSIF_STOP = 0xAACC };

struct Channel {
  uint32_t number;
  uint32_t frequency;  // in kHz; not every driver reads it
};

struct SignalInfo {
  int32_t reserved;
  int32_t quality;
  int32_t more[4];
};
static_assert(sizeof(SignalInfo) == 24);

constexpr int kBlockSize = 4096 * 188;

int request(int device, unsigned long number, void* argument = nullptr) {
  return platform::DeviceRequest(device, number, argument);
}

}  // namespace

int TunerKit1segReceiver::init() {
  if (mode != DVB_MODE_ISDB_T) return -1;
  // A read never waits: nothing could end it, not even closing the device.
  constexpr int kFlags = O_RDWR | O_NONBLOCK;
  control_ = open_path(u"/dev/mtv350"_s, kFlags);
  if (control_ < 0) {
    return report("dmb_dev.open(x\"/dev/mtv350\", File::MODE_READ | File::MODE_WRITE)", -1);
  }
  transport_ = open_path(u"/dev/tsif0"_s, kFlags);
  one_segment = true;
  uint32_t country_band_type = 0;
  report("dmb_ioctl(IOCTL_ISDBT_POWER_ON, &country_band_type, sizeof(E_RTV_COUNTRY_BAND_TYPE))",
         request(control_, IOCTL_ISDBT_POWER_ON, &country_band_type));
  return start_reader(kBlockSize);
}

TunerKit1segReceiver::~TunerKit1segReceiver() {
  stop_reader();
  if (transport_ >= 0) close(transport_);
  if (control_ < 0) return;
  report("dmb_ioctl(IOCTL_ISDBT_POWER_OFF)", request(control_, IOCTL_ISDBT_POWER_OFF));
  close(control_);
}

int TunerKit1segReceiver::lock_channel(int wanted_frequency, int, int wanted_sub_channel) {
  constexpr int kFirstChannel = 13, kFirstFrequency = 473143, kDistance = 6000;
  if (wanted_sub_channel != 0) return -1;
  if (transport_ >= 0) request(transport_, TSIF_STOP);
  report("dmb_ioctl(IOCTL_ISDBT_STOP_TS)", request(control_, IOCTL_ISDBT_STOP_TS));
  Channel channel = {uint32_t((wanted_frequency - kFirstFrequency) / kDistance + kFirstChannel),
                     uint32_t(wanted_frequency)};
  if (report("dmb_ioctl(IOCTL_ISDBT_SCAN_FREQ, &ch, sizeof(uint32))",
             request(control_, IOCTL_ISDBT_SCAN_FREQ, &channel)) < 0) {
    return -1;
  }
  debug_log << "tunerkit frontend lock ok\r\n";
  drop_data();
  if (transport_ >= 0) request(transport_, TSIF_START);
  report("dmb_ioctl(IOCTL_ISDBT_START_TS)", request(control_, IOCTL_ISDBT_START_TS));
  return 0;
}

int TunerKit1segReceiver::statistics(int kind) {
  if (kind != 0) return 0;
  SignalInfo sig_info = {};
  const int result = report("dmb_ioctl(IOCTL_ISDBT_GET_SIGNAL_INFO, &sig_info)",
                            request(control_, IOCTL_ISDBT_GET_SIGNAL_INFO, &sig_info));
  return result < 0 ? result : sig_info.quality;
}

bool TunerKit1segReceiver::may_have_data() {
  pollfd device = {stream(), POLLIN, 0};
  return poll(&device, 1, 100) == 1;
}

int TunerKit1segReceiver::read_device(uint8_t* block, int size) { return read(stream(), block, size); }
