#include "mobiletv/demux/png_demuxer.h"

#include <string.h>

#include <algorithm>

#include "mobiletv/base/zlib_in_stream.h"
#include "mobiletv/codec_base/codec_tags.h"
#include "mobiletv/demux/raw_picture.h"
#include "mobiletv/kernels/code_png_paeth.h"

namespace {

// Undoes the filters of rows. They lie one after the other in one buffer, as the Paeth kernel needs them.
class PngRows {
 public:
  PngRows(int pixel_size, int row_size)
      : pixel_size_(pixel_size), row_size_(row_size), rows_(pool_array<uint8_t>(nullptr, 2 * row_size)) {
    code_build_png_paeth(paeth_, pixel_size, row_size);
  }

  // The next row, or null at the end of the data.
  const uint8_t* read(ByteInStream& data) {
    enum { SUB = 1, UP, AVERAGE, PAETH };
    uint8_t* const above = rows_.get();
    uint8_t* const row = above + row_size_;
    memcpy(above, row, row_size_);
    const int filter = data.get_byte();
    if (data.get_bytes(row, row_size_) < row_size_) return nullptr;
    switch (filter) {
      case SUB:
        for (int i = pixel_size_; i < row_size_; ++i) row[i] += row[i - pixel_size_];
        break;
      case UP:
        for (int i = 0; i < row_size_; ++i) row[i] += above[i];
        break;
      case AVERAGE:
        for (int i = 0; i < pixel_size_; ++i) row[i] += above[i] / 2;
        for (int i = pixel_size_; i < row_size_; ++i) row[i] += (row[i - pixel_size_] + above[i]) / 2;
        break;
      case PAETH:
        for (int i = 0; i < pixel_size_; ++i) row[i] += above[i];
        paeth_(row + pixel_size_);
        break;
    }
    return row;
  }

 private:
  int pixel_size_, row_size_;
  PoolPtr<uint8_t> rows_;  // the one above, then the current one
  PngPaethKernel paeth_;
};

}  // namespace

int PngDemuxer::probe(Stringr, const uint8_t* head, int size) {
  constexpr uint8_t kSignature[] = {0x89, 'P', 'N', 'G', '\r', '\n', 0x1A, '\n'};
  if (size < int(sizeof kSignature) || memcmp(head, kSignature, sizeof kSignature) != 0) return -1;
  input->seek(sizeof kSignature);
  data_ = packet_new(0);
  return consume_markers(fourcc("IHDR"));
}

int PngDemuxer::consume_markers(uint32_t last_kind) {
  for (;;) {
    const uint32_t size = input->get_be32(), kind = input->get_le32();
    if (input->ended() || !can_read_block(*input, size)) return -1;
    const int64_t end = input->position() + size;
    if (kind == fourcc("IHDR") && read_header() < 0) return -1;
    if (kind == fourcc("PLTE")) read_colours(size);
    if (kind == fourcc("IDAT")) {
      const PacketPtr part = packet_new(size);
      av_append_pkt(data_, part->data(), input->get_bytes(part->data(), size));
    }
    input->seek(end);
    input->get_be32();
    if (kind == last_kind) return 0;
  }
}

int PngDemuxer::read_header() {
  enum { GREY, PALETTE = 3 };
  constexpr int kKinds = 7;
  constexpr PixelFormat2 kFormats[kKinds] = {PIX_GREY, 0, PIX_RGB, PIX_PALETTE, 0x1020, 0, PIX_RGBA};
  if (streams.count() > 0) return -1;
  const uint32_t width = input->get_be32(), height = input->get_be32();
  depth_ = input->get_byte();
  const int colours = input->get_byte();
  input->get_le16();
  interlaced_ = input->get_byte();

  if (colours >= kKinds || !kFormats[colours]) return -1;
  PixelFormat2 format = kFormats[colours];
  const bool is_small = depth_ == 1 || depth_ == 2 || depth_ == 4;
  if (is_small && (colours == GREY || colours == PALETTE)) {
    format = (format & 0xFF) | depth_ << 8;
  } else if (depth_ != 8 && (depth_ != 16 || colours == PALETTE)) {
    return -1;
  }
  samples_ = std::max(format.bits() / 8, 1);
  return add_picture_stream(*this, width, height, format) ? 0 : -1;
}

void PngDemuxer::read_colours(int size) {
  if (streams.count() == 0 || !streams[0]->palette) return;
  for (int i = 0; i < std::min(size / 3, 256); ++i) {
    const uint32_t red = input->get_byte(), green = input->get_byte();
    streams[0]->palette[i] = red << 16 | green << 8 | input->get_byte();
  }
}

PacketPtr PngDemuxer::read_packet() {
  constexpr Pass kInterlaced[] = {{0, 0, 8, 8}, {4, 0, 8, 8}, {0, 4, 4, 8}, {2, 0, 4, 4},
                                  {0, 2, 2, 4}, {1, 0, 2, 2}, {0, 1, 1, 2}};
  constexpr Pass kPlain[] = {{0, 0, 1, 1}};
  if (consume_markers(fourcc("IEND")) < 0 || data_->size == 0) return nullptr;
  PacketPtr picture = new_picture(*streams[0], 0);
  const ObjectPtr<ByteInStream> data(new ZlibInStream(data_->data(), data_->size));
  const Pass* const passes = interlaced_ ? kInterlaced : kPlain;
  const int count = interlaced_ ? 7 : 1;
  for (int i = 0; i < count && read_pass(*data, passes[i], *picture); ++i) {
  }
  data_ = packet_new(0);
  return picture;
}

// False when the data end before the pass does. What came before is in the picture.
bool PngDemuxer::read_pass(ByteInStream& data, const Pass& pass, FFAVPacket& picture) {
  const FFAVStream& stream = *streams[0];
  const int width = (stream.width - pass.x + pass.step_x - 1) / pass.step_x;
  if (width < 1) return true;
  const int pixel_bits = samples_ * depth_;
  PngRows rows(std::max(pixel_bits / 8, 1), (width * pixel_bits + 7) / 8);
  const int row_size = picture_row_size(stream);
  for (int y = pass.y; y < stream.height; y += pass.step_y) {
    const uint8_t* const row = rows.read(data);
    if (!row) return false;
    put_row(row, width, pass, picture.data() + y * row_size);
  }
  return true;
}

void PngDemuxer::put_row(const uint8_t* row, int count, const Pass& pass, uint8_t* line) const {
  if (pass.step_x == 1 && depth_ <= 8) {
    memcpy(line, row, (count * samples_ * depth_ + 7) / 8);
    return;
  }
  for (int i = 0; i < count; ++i) {
    const int x = pass.x + i * pass.step_x;
    if (depth_ >= 8) {
      const int sample_size = depth_ / 8;
      for (int s = 0; s < samples_; ++s) line[x * samples_ + s] = row[(i * samples_ + s) * sample_size];
    } else {
      const int from = i * depth_, to = x * depth_;
      const int value = row[from / 8] >> (8 - depth_ - from % 8) & ((1 << depth_) - 1);
      line[to / 8] |= value << (8 - depth_ - to % 8);
    }
  }
}
