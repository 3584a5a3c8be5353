#pragma once

#include <stdint.h>

#include <atomic>

#include "mobiletv/base/object.h"
#include "mobiletv/base/vector.h"
#include "mobiletv/live/service.h"

class FFAVDemuxer;
struct CmmbService;

// Bytes on their way from a tuner's reader thread to the player's loop. Either side only moves its own count, so no
// lock is needed; counts run modulo twice the size, which tells a full ring from an empty one.
class ReceiverRing {
 public:
  static constexpr uint32_t kSize = 1843200;  // 9,804 transport packets and a bit

  // The reader thread: stores what there is room for and returns its length.
  int write(const uint8_t* data, int size);

  // The player's loop: the oldest bytes in one piece, and the end of their use.
  int peek(const uint8_t** data) const;
  void skip(int size);
  void skip_all();

 private:
  std::atomic<uint32_t> read_count_ = 0;
  std::atomic<uint32_t> write_count_ = 0;
  uint8_t bytes_[kSize];
};

// A tuner. Its reader thread, if it has one, collects data; everything here is called on the player's loop thread.
// Results are 0, or negative when it fails or can't be done.
class LiveReceiver : public Object {
 public:
  // Powers the device up. Called once; the destructor powers it down again.
  virtual int init() = 0;

  // Appends the sub-channels to try on a frequency and returns their number.
  virtual int scan_channel(int frequency, int bandwidth, Vector<int>* sub_channels);
  virtual int lock_channel(int frequency, int bandwidth, int sub_channel) = 0;
  // Hands everything collected to the demultiplexer; null: keeps it.
  virtual int consume_data(FFAVDemuxer* demuxer);
  virtual int statistics(int kind);  // 0: the signal's quality

  // The device's own choice of packets. A reset that isn't supported is done by removing one after the other.
  virtual int reset_pid_filter() { return -1; }
  virtual int add_pid_filter(int /*pid*/) { return 0; }
  virtual int remove_pid_filter(int /*pid*/) { return 0; }

  virtual int start_cmmb_srv(CmmbService*) { return 0; }
  virtual int stop_cmmb_srv(CmmbService*) { return 0; }

  int mode = DVB_MODE_ISDB_T;
  int frequency = 0;  // what is tuned, as the player's shell notes it; 0: nothing
  int bandwidth = 0;
  int sub_channel = 0;
  bool wide_layer = false;   // the picture shown is wide: report the signal of its layer
  bool one_segment = false;  // only services of one segment come in
  bool kit_started = false;

 protected:
  ObjectPtr<ReceiverRing> ring_;  // null where nothing is collected
};

// The first receiver of the table that can be built, or null.
ObjectPtr<LiveReceiver> build_live_receiver(int mode);

// The receiver that the player uses, or null. Guarded by the interface lock.
ObjectPtr<LiveReceiver>& get_live_receiver();

// The demultiplexer for what the receiver delivers; with a channel, for its service.
ObjectPtr<FFAVDemuxer> build_live_demuxer(LiveReceiver* receiver, const DVBChannelInfo* channel);
