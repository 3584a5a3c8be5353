#include "mobiletv/demux/gif_demuxer.h"

#include <string.h>

#include <algorithm>
#include <iterator>
#include <utility>

#include "mobiletv/demux/raw_picture.h"
#include "mobiletv/video/lzw_decoder.h"

namespace {

constexpr int kHasColours = 0x80, kIsInterlaced = 0x40;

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
  Control control;
  while (!input->ended()) {
    const int block = input->get_byte();
    if (block == EXTENSION) read_extension(&control);
    if (block != IMAGE) continue;
    PacketPtr before = control.end == RESTORED && canvas_ ? copy_canvas() : nullptr;
    const Rect_zorv place = read_image(control.transparent);
    canvas_->pts = time_;
    time_ += control.time;
    const int64_t next = input->position();
    if (input->get_byte() == END) return std::move(canvas_);  // there may be no room for two large ones
    input->seek(next);
    if (before) return std::exchange(canvas_, std::move(before));
    PacketPtr picture = copy_canvas();
    for (int y = place.top; control.end >= CLEARED && y < place.bottom; ++y) {
      std::fill_n(canvas() + y * streams[0]->width + place.left, place.width(), background_);
    }
    return picture;
  }
  return nullptr;
}

PacketPtr GifDemuxer::copy_canvas() {
  PacketPtr copy = new_picture(*streams[0], canvas_->pts);
  memcpy(copy->data(), canvas_->data(), canvas_->size);
  return copy;
}

void GifDemuxer::read_extension(Control* control) {
  constexpr int kControl = 0xF9, kControlSize = 4, kShortest = 2, kUsual = 10;
  const bool is_control = input->get_byte() == kControl;
  const PacketPtr blocks = read_blocks();
  if (!is_control || blocks->size < kControlSize) return;
  const uint8_t* const fields = blocks->data();
  const int hundredths = fields[1] | fields[2] << 8;
  control->time = 10 * (hundredths < kShortest ? kUsual : hundredths);  // nobody means what can't be seen
  control->end = fields[0] >> 2 & 7;
  control->transparent = fields[0] & 1 ? fields[3] : kNone;
}

PacketPtr GifDemuxer::read_blocks() {
  PacketPtr blocks = packet_new(0);
  uint8_t block[255];
  while (const int size = input->get_byte()) av_append_pkt(blocks, block, input->get_bytes(block, size));
  return blocks;
}

Rect_zorv GifDemuxer::read_image(int transparent) {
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
    background_ = colours[std::max(transparent, 0)];
    std::fill_n(canvas(), canvas_->size / sizeof(Colour), background_);
  }
  const int code_size = input->get_byte();
  const PacketPtr data = read_blocks();
  if (code_size < 1 || code_size > 8 || width > kLargestSide || height > kLargestSide) return {};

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
  return intersect({left, top, left + width, top + height}, {0, 0, stream.width, stream.height});
}
