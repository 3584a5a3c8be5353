#include "mobiletv/demux/muxer.h"

#include <utility>

void FFAVMuxer::output_pkts(bool force) {
  while (const PacketPtr packet = extract_next_pkt(*this, force, 0)) {
    if (base_time_ == NO_TIME) base_time_ = packet->pts;
    if (!std::exchange(header_written_, true)) write_header();
    if (packet->pts != NO_TIME) packet->pts -= base_time_;
    write_packet(*packet);
  }
}
