#include "mobiletv/codec_base/packet.h"

#include <string.h>

#include <new>

namespace {

// A size below 0 becomes one that the pool refuses.
uint64_t block_size(uint32_t size) { return uint64_t{size} + sizeof(FFAVPacket) + FFAVPacket::kPadding; }

}  // namespace

PacketPtr packet_new(int size) {
  PacketPtr packet(new (pool_alloc(nullptr, block_size(size))) FFAVPacket);
  packet->size = size;
  return packet;
}

PacketPtr packet_copy(const void* data, int size) {
  PacketPtr packet(new (pool_alloc_unset(nullptr, block_size(size))) FFAVPacket);
  packet->size = size;
  memcpy(packet->data(), data, size);
  memset(packet->data() + size, 0, FFAVPacket::kPadding);
  return packet;
}

void av_append_pkt(PacketPtr& packet, const void* data, int size) {
  const int old_size = packet->size;
  auto* grown = static_cast<FFAVPacket*>(pool_realloc(nullptr, packet.get(), old_size + block_size(size)));
  packet.release();
  packet.reset(grown);
  if (size > 0) memcpy(packet->data() + old_size, data, size);
  packet->size = old_size + size;
  memset(packet->data() + packet->size, 0, FFAVPacket::kPadding);
}

void PacketList::append(PacketPtr packet) {
  bytes_ += packet->size;
  packet->prev = last_;
  packet->next = nullptr;
  (last_ ? last_->next : first_) = packet.get();
  last_ = packet.release();
  ++count_;
}

void PacketList::prepend(PacketPtr packet) {
  bytes_ += packet->size;
  packet->prev = nullptr;
  packet->next = first_;
  (first_ ? first_->prev : last_) = packet.get();
  first_ = packet.release();
  ++count_;
}

PacketPtr PacketList::take_first() {
  PacketPtr packet(first_);
  if (!packet) return packet;
  first_ = packet->next;
  (first_ ? first_->prev : last_) = nullptr;
  packet->next = nullptr;
  --count_;
  bytes_ -= packet->size;
  return packet;
}

void PacketList::clear() {
  while (take_first()) {
  }
}
