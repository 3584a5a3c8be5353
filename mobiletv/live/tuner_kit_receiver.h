#pragma once

#include "mobiletv/live/device_receiver.h"

// What the kits of both tuners can do. Negative results are failures.
struct TunerKit {
  int (*open_device)();
  int (*start)(int mode);
  int (*scan_channel)(int area, int mode, int frequency_khz, int sub_channel);
  int (*start_ts)();
  int (*read_ts)(uint8_t* buffer, int size, int* length);
  int (*stop_ts)();
  int (*is_ts_started)();  // null when the kit doesn't say
  int (*end)();
  int (*close_device)();
  const char* open_name;  // as the log calls it
  int block_size;         // of the reader thread
};

// A tuner that is driven through its maker's kit. Locks ISDB-T channels only; in mode DVB_MODE_TS it gives all packets
// and has no filter.
class KitReceiver : public DeviceReceiver {
 public:
  ~KitReceiver() override;
  int lock_channel(int frequency, int bandwidth, int sub_channel) override;
  int consume_data(FFAVDemuxer* demuxer) override;
  int add_pid_filter(int) override { return mode == DVB_MODE_TS ? -1 : 0; }
  int remove_pid_filter(int) override { return mode == DVB_MODE_TS ? -1 : 0; }

 protected:
  explicit KitReceiver(const TunerKit& kit) : kit_(kit) {}
  int init() override;
  bool may_have_data() override { return is_streaming(); }
  int read_device(uint8_t* block, int size) override;

 private:
  bool is_streaming() const { return kit_.is_ts_started ? kit_.is_ts_started() != 0 : streaming_.load(); }
  int start_stream();

  const TunerKit& kit_;
  bool open_ = false, powered_ = false;
  std::atomic<bool> streaming_ = false;
};

// The MN8855x.
class TunerKitReceiver : public KitReceiver {
 public:
  TunerKitReceiver();
  int statistics(int kind) override;  // 0: the antenna's level, 4: carrier to noise
};

// The MTV23x.
class TunerKitIsdbReceiver : public KitReceiver {
 public:
  TunerKitIsdbReceiver();
  int statistics(int kind) override;

 protected:
  int init() override;
};
