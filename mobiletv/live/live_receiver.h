#pragma once

#include "mobiletv/base/object.h"
#include "mobiletv/base/vector.h"
#include "mobiletv/live/receiver_ring.h"
#include "mobiletv/live/service.h"

class FFAVDemuxer;
struct CmmbService;

// A tuner. Its reader thread, if it has one, collects data; everything here is called on the player's loop thread.
// Results are 0, or negative when it fails or can't be done.
class LiveReceiver : public Object {
 public:
  // Called once, before all else.
  int build(int mode);

  // Appends the sub-channels to try on a frequency and returns their number.
  virtual int scan_channel(int frequency, int bandwidth, Vector<int>* sub_channels);
  // Tunes. A receiver without sub-channels refuses all but 0.
  virtual int lock_channel(int frequency, int bandwidth, int sub_channel) = 0;
  // Hands everything collected to the demultiplexer; null: keeps it.
  virtual int consume_data(FFAVDemuxer* demuxer);
  // Forgets what was collected, for a fresh start after silence.
  void drop_data() {
    if (ring_) ring_->skip_all();
  }
  virtual int statistics(int /*kind*/) { return 0; }  // 0: the signal's quality in percent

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
  // Powers the device up; the mode is set. The destructor powers it down again.
  virtual int init() = 0;

  ObjectPtr<ReceiverRing> ring_;  // null where nothing is collected
};

// The first receiver of the table that can be built, or null.
ObjectPtr<LiveReceiver> build_live_receiver(int mode);

// The receiver that the player uses, or null. Guarded by the interface lock.
ObjectPtr<LiveReceiver>& get_live_receiver();

// The demultiplexer for what the receiver delivers; with a channel, for its service.
ObjectPtr<FFAVDemuxer> build_live_demuxer(LiveReceiver* receiver, const DVBChannelInfo* channel);
