#include "mobiletv/demux/gif_demuxer.h"

#include <string.h>

#include <algorithm>

#include "mobiletv/demux/raw_picture.h"
#include "mobiletv/video/lzw_decoder.h"

namespace {

constexpr int kHasColours = 0x80, kIsInterlaced = 0x40;
constexpr int kNone = -1;

}  // namespace

int GifDemuxer::probe(Stringr, const uint8_t* head, int size) {
  constexpr int kSignature = 6;
  if (size < kSignature || memcmp(head, "GIF8", 4) != 0) return -1;
  input->seek(kSignature);
  const int width = input->get_le16(), height = input->get_le16();
  const int flags = input->get_byte();
  input->get_le16();
  read_colours(colours_, flags);
  const FFAVStream* const stream = add_picture_stream(*this, width, height, PIX_PALETTE);
  if (!stream) return -1;
  canvas_ = new_picture(*stream, 0);
  return 0;
}

void GifDemuxer::read_colours(uint32_t* colours, int flags) {
  if (!(flags & kHasColours)) return;
  for (int i = 0; i < 2 << (flags & 7); ++i) {
    const uint32_t red = input->get_byte(), green = input->get_byte();
    colours[i] = red << 16 | green << 8 | input->get_byte();
  }
}

PacketPtr GifDemuxer::read_packet() {
  enum { EXTENSION = 0x21, IMAGE = 0x2C };
  int transparent = kNone;
  while (!input->ended()) {
    const int block = input->get_byte();
    if (block == EXTENSION) transparent = read_extension(transparent);
    if (block != IMAGE) continue;
    read_image(transparent);
    PacketPtr picture = new_picture(*streams[0], time_);
    memcpy(picture->data(), canvas_->data(), canvas_->size);
    time_ += kPictureTime;
    return picture;
  }
  return nullptr;
}

int GifDemuxer::read_extension(int transparent) {
  constexpr int kControl = 0xF9, kControlSize = 4;
  const bool is_control = input->get_byte() == kControl;
  const PacketPtr blocks = read_blocks();
  if (!is_control || blocks->size < kControlSize) return transparent;
  return blocks->data()[0] & 1 ? blocks->data()[3] : kNone;
}

PacketPtr GifDemuxer::read_blocks() {
  PacketPtr blocks = packet_new(0);
  uint8_t block[255];
  while (const int size = input->get_byte()) av_append_pkt(blocks, block, input->get_bytes(block, size));
  return blocks;
}

void GifDemuxer::read_image(int transparent) {
  constexpr int kLargestSide = 4095;
  const int left = input->get_le16(), top = input->get_le16();
  const int width = input->get_le16(), height = input->get_le16();
  const int flags = input->get_byte();
  FFAVStream& stream = *streams[0];
  memcpy(stream.palette.get(), colours_, sizeof colours_);
  read_colours(stream.palette.get(), flags);
  const int code_size = input->get_byte();
  const PacketPtr data = read_blocks();
  if (code_size < 1 || code_size > 8 || width > kLargestSide || height > kLargestSide) return;

  struct Pass {
    int start, step;
  };
  constexpr Pass kInterlaced[] = {{0, 8}, {4, 8}, {2, 4}, {1, 2}}, kPlain[] = {{0, 1}};
  const bool interlaced = flags & kIsInterlaced;
  const ObjectPtr<ByteInStream> pixels(new LzwDecoder<LSB_FIRST>(data->data(), data->size, code_size));
  const int visible = std::clamp(stream.width - left, 0, width);
  uint8_t row[kLargestSide];
  for (const Pass* pass = interlaced ? kInterlaced : kPlain; pass < (interlaced ? kInterlaced + 4 : kPlain + 1);
       ++pass) {
    for (int y = pass->start; y < height; y += pass->step) {
      const int count = std::min(pixels->get_bytes(row, width), visible);
      if (top + y >= stream.height) continue;
      uint8_t* const line = canvas_->data() + (top + y) * stream.width + left;
      for (int x = 0; x < count; ++x) {
        if (row[x] != transparent) line[x] = row[x];
      }
    }
  }
}
