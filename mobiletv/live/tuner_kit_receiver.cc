#include "mobiletv/live/tuner_kit_receiver.h"

#include <tunerkit/mtv23x_hal.h>
#include <tunerkit/mtv_hal.h>

#include "mobiletv/base/debug_log.h"

namespace {

// The operations of the MN8855x fail with any result but 0.
template <auto kOperation, typename... Arguments>
int strict(Arguments... arguments) {
  return kOperation(arguments...) == 0 ? 0 : -1;
}

constexpr TunerKit kMn8855x = {
    .open_device = strict<MtvHAL_OpenDevice>,
    .start = strict<MtvHAL_Start>,
    .scan_channel = strict<MtvHAL_ScanChannel>,
    .start_ts = strict<MtvHAL_StartTS>,
    .read_ts = strict<MtvHAL_ReadTS>,
    .stop_ts = strict<MtvHAL_StopTS>,
    .is_ts_started = nullptr,
    .end = strict<MtvHAL_End>,
    .close_device = strict<MtvHAL_CloseDevice>,
    .open_name = "MtvHAL_OpenDevice()",
    .block_size = 1020 * 188,
};

constexpr TunerKit kMtv23x = {
    .open_device = MTV23xHAL_OpenDevice,
    .start = MTV23xHAL_Start,
    .scan_channel = MTV23xHAL_ScanChannel,
    .start_ts = MTV23xHAL_StartTS,
    .read_ts = MTV23xHAL_ReadTS,
    .stop_ts = MTV23xHAL_StopTS,
    .is_ts_started = MTV23xHAL_IsTSStarted,
    .end = MTV23xHAL_End,
    .close_device = MTV23xHAL_CloseDevice,
    .open_name = "MTV23xHAL_OpenDevice()",
    .block_size = 1000 * 188,
};

}  // namespace

// ---- Both kits

int KitReceiver::init() {
  int result = report(kit_.open_name, kit_.open_device());
  if (result < 0) return result;
  open_ = true;
  result = report("isdbt_power_up()", kit_.start(mode == DVB_MODE_TS ? MTV_START_FULL_SEGMENT : MTV_START_ONE_SEGMENT));
  if (result < 0) return result;
  powered_ = true;
  return start_reader(kit_.block_size);
}

KitReceiver::~KitReceiver() {
  streaming_ = false;
  if (powered_) kit_.stop_ts();  // ends a read that waits
  stop_reader();
  if (powered_) kit_.end();
  if (open_) kit_.close_device();
}

int KitReceiver::lock_channel(int wanted_frequency, int, int wanted_sub_channel) {
  streaming_ = false;
  kit_.stop_ts();
  debug_log << "isdbt_scan, freq = " << wanted_frequency << ", subchannel = " << wanted_sub_channel << "\r\n";
  if (mode != DVB_MODE_ISDB_T) return -1;
  const int result = report("isdbt_scan()", kit_.scan_channel(1, 1, wanted_frequency, wanted_sub_channel));
  if (result < 0) return result;
  debug_log << "tunerkit frontend lock ok\r\n";
  drop_data();
  report("isdbt_start_ts()", start_stream());
  return 0;
}

int KitReceiver::start_stream() {
  const int result = kit_.start_ts();
  streaming_ = result >= 0;
  return result;
}

// The stream runs even if nothing was ever locked, and is started again when that has failed.
int KitReceiver::consume_data(FFAVDemuxer* demuxer) {
  if (!is_streaming()) start_stream();
  return LiveReceiver::consume_data(demuxer);
}

int KitReceiver::read_device(uint8_t* block, int size) {
  int length = 0;
  return kit_.read_ts(block, size, &length) >= 0 ? length : 0;
}

// ---- The MN8855x

TunerKitReceiver::TunerKitReceiver() : KitReceiver(kMn8855x) {}

int TunerKitReceiver::statistics(int kind) {
  MtvSignalInfo info = {};
  const int layer = wide_layer ? 0 : 1;
  if (MtvHAL_GetSignalInfo(&info, layer) != 0) return 0;
  if (kind == 4) return info.carrier_to_noise;
  if (kind != 0) return 0;
  debug_log << " info.ant_level = " << info.antenna_level << "\r\n";
  return info.antenna_level;
}

// ---- The MTV23x

TunerKitIsdbReceiver::TunerKitIsdbReceiver() : KitReceiver(kMtv23x) {}

int TunerKitIsdbReceiver::init() {
  const int result = KitReceiver::init();
  kit_started = result == 0;
  return result;
}

int TunerKitIsdbReceiver::statistics(int kind) {
  Mtv23xSignalInfo info = {};
  if (kind != 0) return 0;
  return MTV23xHAL_GetSignalInfo(&info) < 0 ? -1 : info.signal_quality;
}
