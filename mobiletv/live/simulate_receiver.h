#pragma once

#include <stdint.h>

#include <bitset>

#include "mobiletv/base/byte_in_stream.h"
#include "mobiletv/live/live_receiver.h"
#include "mobiletv/live/packet_splitter.h"

// Plays the recorded transport stream `simulate_file` over and over as if it came from a tuner: at its own speed and
// only the packets that were asked for.
class SimulateReceiver : public LiveReceiver {
 public:
  // Answers to the first channel that it was tuned to, and to no other.
  int lock_channel(int frequency, int bandwidth, int sub_channel) override;
  int consume_data(FFAVDemuxer* demuxer) override;
  int statistics(int kind) override { return kind == 0 ? 100 : 0; }
  int add_pid_filter(int pid) override;
  int remove_pid_filter(int pid) override;

  int byte_rate = 0;  // bytes per second

 protected:
  int init() override;

 private:
  int bytes_due();

  FileInStream file_;
  PacketSplitter splitter_;
  int64_t last_feed_time_ = 0;
  int locked_frequency_ = 0;
  int locked_bandwidth_ = 0;
  std::bitset<8192> pid_filter_;
};
