#include "mobiletv/demux/real_video.h"

#include <string.h>

#include <algorithm>

#include "mobiletv/base/byte_in_stream.h"

namespace {

enum Kind { KIND_SLICE, KIND_PICTURE_ALONE, KIND_LAST_SLICE, KIND_PICTURE };

int read_size(ByteInStream& input) {
  constexpr int kShort = 0x4000;
  const int high = input.get_be16() & 0x7FFF;
  return high >= kShort ? high - kShort : high << 16 | input.get_be16();
}

constexpr int table_size(int slices) { return 1 + 8 * slices; }

void set_slice(FFAVPacket& picture, int slice, uint32_t offset) {
  uint8_t* const entry = picture.data() + table_size(slice);
  entry[0] = 1;
  for (int i = 0; i < 4; ++i) entry[4 + i] = offset >> 8 * i;
}

PacketPtr whole_picture(const uint8_t* data, int size) {
  PacketPtr picture = packet_new(table_size(1));
  set_slice(*picture, 0, 0);
  av_append_pkt(picture, data, size);
  return picture;
}

}  // namespace

struct RealVideoJoiner::Header {
  int kind;
  int slices;
  int sequence = 0;
  int size = 0;
  int position = 0;
  int number = 0;

  explicit Header(ByteInStream& input) {
    const int byte = input.get_byte();
    kind = byte >> 6;
    slices = 2 * (byte & 0x3F) + 1;
    if (kind != KIND_PICTURE) sequence = input.get_byte() & 0x7F;
    if (kind == KIND_PICTURE_ALONE) return;
    size = read_size(input);
    position = read_size(input);
    number = input.get_byte();
  }
};

void RealVideoJoiner::add(const FFAVPacket& packet, PacketList& pictures) {
  MemInStream input(packet.data(), packet.size);
  int64_t time = packet.pts;
  uint32_t flags = packet.flags;
  while (input.position() < packet.size) {
    const Header header(input);
    const uint8_t* const data = packet.data() + input.position();
    int size = packet.size - input.position();
    PacketPtr picture;
    if (header.kind == KIND_PICTURE || header.kind == KIND_PICTURE_ALONE) {
      if (header.kind == KIND_PICTURE) size = std::min(size, header.size);
      picture = whole_picture(data, size);
    } else {
      if (header.kind == KIND_LAST_SLICE) size = std::min(size, header.position);
      if (!add_slice(header, data, size)) return;
      if (header.kind == KIND_LAST_SLICE || picture_->size == picture_size_) {
        finish_picture();
        picture = std::move(picture_);
      }
    }
    input.skip(size);
    if (picture) {
      picture->stream_index = packet.stream_index;
      picture->pts = time;
      picture->flags = flags;
      pictures.append(std::move(picture));
    }
    time = NO_TIME;
    flags = 0;
  }
}

// False when the slice doesn't fit into its picture.
bool RealVideoJoiner::add_slice(const Header& header, const uint8_t* data, int size) {
  constexpr int kLargestPicture = 1 << 24;
  if (header.size > kLargestPicture) return false;
  if (header.sequence == 1 || header.number != picture_number_) {
    slices_ = header.slices;
    used_slices_ = 0;
    picture_number_ = header.number;
    picture_size_ = table_size(slices_) + header.size;
    picture_ = packet_new(table_size(slices_));
  }
  if (!picture_ || used_slices_ == slices_ || size > picture_size_ - picture_->size) return false;
  set_slice(*picture_, used_slices_++, picture_->size - table_size(slices_));
  av_append_pkt(picture_, data, size);
  return true;
}

// The table shrinks to the slices that there are.
void RealVideoJoiner::finish_picture() {
  uint8_t* const data = picture_->data();
  const int used = table_size(used_slices_), room = table_size(slices_);
  data[0] = used_slices_ - 1;
  memmove(data + used, data + room, picture_->size - room);
  picture_->size -= room - used;
}
