#pragma once

// For tests of codecs. Include from *_test.cc files only.

#include <type_traits>

#include "mobiletv/base/mem_manager.h"
#include "mobiletv/codec_base/codec_context.h"

// Binds this one codec: bind_codec<JpegDecoder>(context), bind_codec<JpegEncoder>(context).
template <typename Codec>
bool bind_codec(CodecContext& context) {
  using Kind = std::conditional_t<std::is_base_of_v<Decoder, Codec>, Decoder, Encoder>;
  const AVCodecInfo<Kind> table[] = {{CODEC_NONE, create_codec<Codec>}, {}};
  return avcodec_build(context, table);
}

inline PacketPtr make_packet(const void* data, int size, int64_t pts = NO_TIME, uint32_t flags = PACKET_KEY) {
  PacketPtr packet = packet_copy(data, size);
  packet->pts = packet->dts = pts;
  packet->flags = flags;
  return packet;
}

// What is free in the player's memory: the same before and after something that leaves no block behind. The address
// sanitizer holds freed blocks back, so there it is always 0.
inline uint64_t free_pool_bytes() {
  uint64_t bytes = 0;
#ifndef __SANITIZE_ADDRESS__
  for (int c = 0; c <= MemManager::kLargestClass; ++c) {
    const MemCell* ring = mem_manager.free_blocks(c);
    for (const MemCell* cell = ring->next; cell != ring; cell = cell->next) bytes += 1u << c;
  }
#endif
  return bytes;
}
