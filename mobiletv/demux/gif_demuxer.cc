#include "mobiletv/demux/gif_demuxer.h"

#include <string.h>

#include <algorithm>
#include <iterator>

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
  return add_picture_stream(*this, width, height, PIX_RGB24) ? 0 : -1;
}

void GifDemuxer::read_colours(Colour* colours, int flags) {
  if (!(flags & kHasColours)) return;
  for (int i = 0; i < 2 << (flags & 7); ++i) {
    colours[i].red = input->get_byte();
    colours[i].green = input->get_byte();
    colours[i].blue = input->get_byte();
  }
}

PacketPtr GifDemuxer::read_packet() {
  enum { EXTENSION = 0x21, IMAGE = 0x2C, END = 0x3B };
  int transparent = kNone;
  while (!input->ended()) {
    const int block = input->get_byte();
    if (block == EXTENSION) transparent = read_extension(transparent);
    if (block != IMAGE) continue;
    read_image(transparent);
    canvas_->pts = time_;
    time_ += kPictureTime;
    const int64_t next = input->position();
    if (input->get_byte() == END) return std::move(canvas_);  // there may be no room for two large ones
    input->seek(next);
    PacketPtr picture = new_picture(*streams[0], canvas_->pts);
    memcpy(picture->data(), canvas_->data(), canvas_->size);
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
  Colour colours[256];
  std::copy(colours_, std::end(colours_), colours);
  read_colours(colours, flags);
  if (!canvas_) {
    canvas_ = new_picture(*streams[0], 0);
    // What is left out has the colour that its writer took for it.
    std::fill_n(canvas(), canvas_->size / sizeof(Colour), colours[std::max(transparent, 0)]);
  }
  const int code_size = input->get_byte();
  const PacketPtr data = read_blocks();
  if (code_size < 1 || code_size > 8 || width > kLargestSide || height > kLargestSide) return;

  struct Pass {
    int start, step;
  };
  constexpr Pass kInterlaced[] = {{0, 8}, {4, 8}, {2, 4}, {1, 2}}, kPlain[] = {{0, 1}};
  const bool interlaced = flags & kIsInterlaced;
  const ObjectPtr<ByteInStream> pixels(new LzwDecoder<LSB_FIRST>(data->data(), data->size, code_size));
  const FFAVStream& stream = *streams[0];
  const int visible = std::clamp(stream.width - left, 0, width);
  uint8_t row[kLargestSide];
  for (const Pass* pass = interlaced ? kInterlaced : kPlain; pass < (interlaced ? kInterlaced + 4 : kPlain + 1);
       ++pass) {
    for (int y = pass->start; y < height; y += pass->step) {
      const int count = std::min(pixels->get_bytes(row, width), visible);
      if (top + y >= stream.height) continue;
      Colour* const line = canvas() + (top + y) * stream.width + left;
      for (int x = 0; x < count; ++x) {
        if (row[x] != transparent) line[x] = colours[row[x]];
      }
    }
  }
}
