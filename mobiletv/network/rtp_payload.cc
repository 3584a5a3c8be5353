#include "mobiletv/network/rtp_payload.h"

#include "mobiletv/base/big_endian.h"

namespace {

constexpr int kKeySlice = 5;

void queue_sound(PacketList& packets, int stream_index, int64_t time, const uint8_t* data, int size) {
  PacketPtr packet = append_payload(nullptr, data, size);
  packet->stream_index = stream_index;
  packet->pts = time;
  packets.append(std::move(packet));
}

PacketPtr append_units(PacketPtr packet, const uint8_t* data, const uint8_t* end) {
  while (end - data > 2) {
    const int size = get_be16(data);
    data += 2;
    if (size > end - data) break;
    if (size > 0) packet = append_nal(std::move(packet), data[0], data + 1, size - 1);
    data += size;
  }
  return packet;
}

PacketPtr append_part(PacketPtr packet, const uint8_t* data, const uint8_t* end) {
  constexpr uint8_t kStart = 0x80;
  const uint8_t header = (data[0] & 0xE0) | (data[1] & 0x1F);
  const bool starts = data[1] & kStart;
  data += 2;
  return starts ? append_nal(std::move(packet), header, data, end - data)
                : append_payload(std::move(packet), data, end - data);
}

}  // namespace

PacketPtr append_payload(PacketPtr packet, const uint8_t* data, int size) {
  if (!packet) packet = packet_new(0);
  av_append_pkt(packet, data, size);
  return packet;
}

PacketPtr append_nal(PacketPtr packet, uint8_t header, const uint8_t* data, int size) {
  if (size < 1) return packet;
  const uint8_t start[] = {0, 0, 0, 1, header};
  packet = append_payload(std::move(packet), start, sizeof start);
  av_append_pkt(packet, data, size);
  if ((header & 0x1F) == kKeySlice) packet->flags |= PACKET_KEY;
  return packet;
}

PacketPtr rtp_parse_h264(PacketPtr packet, const uint8_t* data, const uint8_t* end) {
  constexpr int kSeveral = 24, kPart = 28;
  if (end - data < 2) return packet;
  const int type = data[0] & 0x1F;
  if (type == kSeveral) return append_units(std::move(packet), data + 1, end);
  if (type == kPart) return append_part(std::move(packet), data, end);
  if (type < 1 || type > 23) return packet;
  return append_nal(std::move(packet), data[0], data + 1, end - data - 1);
}

void rtp_parse_aac(PacketList& packets, int stream_index, int64_t time, const uint8_t* data, const uint8_t* end) {
  if (end - data < 2) return;
  const int headers = (get_be16(data) + 7) / 8;
  if (end - data <= 2 + headers) return;
  data += 2 + headers;
  queue_sound(packets, stream_index, time, data, end - data);
}

void rtp_parse_latm(PacketList& packets, int stream_index, int64_t time, const uint8_t* data, const uint8_t* end) {
  while (data < end) {
    int size = 0, part = 255;
    while (part == 255 && data < end) size += part = *data++;
    if (part == 255 || size > end - data) return;
    queue_sound(packets, stream_index, time, data, size);
    time = NO_TIME;
    data += size;
  }
}
