#include "mobiletv/live/live_receiver.h"

#include "mobiletv/base/startup.h"
#include "mobiletv/demux/demuxer.h"
#include "mobiletv/live/cmmb_demuxer.h"
#include "mobiletv/live/mpegts_demuxer.h"
#include "mobiletv/live/one_segment_receiver.h"
#include "mobiletv/live/simulate_receiver.h"
#include "mobiletv/live/tuner_kit_receiver.h"
#include "mobiletv/live/vozad_receiver.h"

int LiveReceiver::scan_channel(int, int, Vector<int>* sub_channels) {
  sub_channels->append(0);
  return sub_channels->count();
}

int LiveReceiver::consume_data(FFAVDemuxer* demuxer) {
  constexpr int kRingChannel = 1;
  if (!demuxer) return 0;
  if (ring_) {
    // What lies up to the ring's end and what has begun anew at its start, but no more: a device may deliver as fast as
    // its data is taken, and the loop has other work.
    for (int piece = 0; piece < 2; ++piece) {
      const uint8_t* data;
      const int size = ring_->peek(&data);
      if (size == 0) break;
      demuxer->handle_live_data(data, size, kRingChannel);
      ring_->skip(size);
    }
  }
  if (mode == DVB_MODE_PULLED) {
    if (PacketPtr packet = demuxer->read_packet()) demuxer->pending.append(std::move(packet));
  }
  return 0;
}

int LiveReceiver::build(int wanted_mode) {
  mode = wanted_mode;
  return init();
}

ObjectPtr<LiveReceiver> build_live_receiver(int mode) {
  // A recording goes before all tuners.
  constexpr ObjBuilder<LiveReceiver, int> all_devices[] = {
      row<SimulateReceiver, &LiveReceiver::build>("receiver SimulateReceiver"),
      row<VozadReceiver, &LiveReceiver::build>("receiver VozadReceiver"),
      row<TunerKitReceiver, &LiveReceiver::build>("receiver TunerKitReceiver"),
      row<TunerKitIsdbReceiver, &LiveReceiver::build>("receiver TunerKitIsdbReceiver"),
      row<TunerKit1segReceiver, &LiveReceiver::build>("receiver TunerKit1segReceiver"),
  };
  return object_new(all_devices, std::size(all_devices), mode);
}

static ObjectPtr<LiveReceiver> live_receiver BUILT_AT(STARTUP_RECEIVER);

ObjectPtr<LiveReceiver>& get_live_receiver() { return live_receiver; }

ObjectPtr<FFAVDemuxer> build_live_demuxer(LiveReceiver* receiver, const DVBChannelInfo* channel) {
  switch (receiver->mode) {
    case DVB_MODE_TS:
    case DVB_MODE_ATSC:
    case DVB_MODE_ISDB_T:
    case DVB_MODE_TS2:
      return ObjectPtr<FFAVDemuxer>(new MpegtsDemuxer(receiver, channel));
    case DVB_MODE_CMMB:
      return ObjectPtr<FFAVDemuxer>(new CmmbDemuxer(receiver, channel));
    default: {
      ObjectPtr<FFAVDemuxer> demuxer(new FFAVDemuxer);
      demuxer->receiver = receiver;
      return demuxer;
    }
  }
}
