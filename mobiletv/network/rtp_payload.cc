#include "mobiletv/network/rtp_payload.h"

#include <algorithm>
#include <iterator>

#include "mobiletv/base/big_endian.h"
#include "mobiletv/base/byte_in_stream.h"
#include "mobiletv/video/jpeg/tables/jpeg.h"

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

using JpegQuantisers = uint8_t[64];

// Quality 50 stands for the standard's quantisers, 100 for none.
void scale_quantisers(int quality, const JpegQuantisers& standard, JpegQuantisers& quantisers) {
  const int percent = quality < 50 ? 5000 / std::max(quality, 1) : 200 - 2 * std::min(quality, 99);
  std::transform(standard, std::end(standard), quantisers,
                 [percent](int quantiser) { return std::clamp((quantiser * percent + 50) / 100, 1, 255); });
}

// A picture up to its entropy-coded data: size, quantisers and restart interval. The codes are the usual ones.
PacketPtr begin_jpeg(int kind, int width, int height, int restart_interval, const JpegQuantisers (&quantisers)[2]) {
  const uint8_t blocks = kind & 1 ? 0x22 : 0x21;  // of luma, across and down, for one of each chroma
  const uint8_t restarts[] = {0xFF, 0xD8, 0xFF, 0xDD, 0, 4, uint8_t(restart_interval >> 8), uint8_t(restart_interval)};
  const uint8_t frame[] = {0xFF, 0xC0, 0, 17, 8, uint8_t(height >> 8), uint8_t(height), uint8_t(width >> 8)};
  const uint8_t components[] = {uint8_t(width), 3, 1, blocks, 0, 2, 0x11, 1, 3, 0x11, 1};
  constexpr uint8_t kScan[] = {0xFF, 0xDA, 0, 12, 3, 1, 0, 2, 0x11, 3, 0x11, 0, 63, 0};
  PacketPtr picture = append_payload(nullptr, restarts, sizeof restarts);
  av_append_pkt(picture, frame, sizeof frame);
  av_append_pkt(picture, components, sizeof components);
  for (uint8_t i = 0; i < 2; ++i) {
    const uint8_t table[] = {0xFF, 0xDB, 0, 3 + sizeof quantisers[i], i};
    av_append_pkt(picture, table, sizeof table);
    av_append_pkt(picture, quantisers[i], sizeof quantisers[i]);
  }
  av_append_pkt(picture, kScan, sizeof kScan);
  return picture;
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

PacketPtr rtp_parse_jpeg(PacketPtr picture, const uint8_t* data, const uint8_t* end) {
  constexpr int kHasRestarts = 64, kHasQuantisers = 128;
  MemInStream payload(data, end - data);
  payload.get_byte();
  const int place = payload.get_be24(), kind = payload.get_byte(), quality = payload.get_byte();
  const int width = 8 * payload.get_byte(), height = 8 * payload.get_byte();
  const int restart_interval = kind & kHasRestarts ? payload.get_be32() >> 16 : 0;
  if (place == 0) {
    JpegQuantisers quantisers[2];
    if (quality < kHasQuantisers) {
      scale_quantisers(quality, jpeg_tables::luma_quantisers, quantisers[0]);
      scale_quantisers(quality, jpeg_tables::chroma_quantisers, quantisers[1]);
    } else if (payload.get_be32() != sizeof quantisers ||
               payload.get_bytes(quantisers, sizeof quantisers) != sizeof quantisers) {
      return nullptr;
    }
    picture = begin_jpeg(kind, width, height, restart_interval, quantisers);
  }
  if (!picture) return nullptr;
  return append_payload(std::move(picture), data + payload.position(), payload.size() - payload.position());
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
