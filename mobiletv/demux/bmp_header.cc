#include "mobiletv/demux/bmp_header.h"

#include <algorithm>
#include <bit>

#include "mobiletv/codec_base/codec_tags.h"
#include "mobiletv/demux/demuxer.h"
#include "mobiletv/kernels/code_blit.h"

namespace {

// The format of pixels whose components lie side by side, each below the top bit of its mask. 0 when they don't.
PixelFormat2 format_of_masks(int bits, uint32_t red, uint32_t green, uint32_t blue) {
  int tops[] = {int(std::bit_width(red)), int(std::bit_width(green)), int(std::bit_width(blue))};
  const bool red_is_lowest = tops[0] < tops[2];
  if (red_is_lowest) std::swap(tops[0], tops[2]);
  int widths[] = {tops[0] - tops[1], tops[1] - tops[2], tops[2]};
  if (red_is_lowest) std::swap(widths[0], widths[2]);
  for (int width : widths) {
    if (width < 1 || width > 15) return 0;
  }
  const uint32_t kind = (red_is_lowest ? PIX_RGBA : PIX_RGB32) & 0xFF;
  return kind | bits << 8 | widths[0] << 16 | widths[1] << 20 | widths[2] << 24;
}

void set_palette(CodecContext& stream) {
  constexpr int kColours = 256;
  stream.palette.reset(pool_array<uint32_t>(nullptr, kColours));
  MemInStream colours(stream.extradata.get(), stream.extradata_size);
  for (int i = 0; i < std::min(kColours, stream.extradata_size / 4); ++i) {
    stream.palette[i] = colours.get_le32() & 0xFFFFFF;
  }
}

}  // namespace

void get_bmp_header(ByteInStream& input, CodecContext& stream, int size) {
  constexpr int kHeaderSize = 40, kMasksSize = 12, kVersion4 = 108, kVersion5 = 124;
  constexpr uint32_t kLetters = 0x7F7F7F7F;
  constexpr uint32_t kWithMasks = 3;
  const int64_t start = input.position();
  const int own_size = input.get_le32();
  stream.width = input.get_le32();
  const int64_t height = int32_t(input.get_le32());
  stream.height = height < 0 ? -height : height;
  input.get_le16();
  stream.bits_per_coded_sample = input.get_le16();
  stream.codec_tag = input.get_le32() & kLetters;
  input.seek(start + kHeaderSize);

  stream.codec_id = codec_get_id(codec_bmp_tags, stream.codec_tag);
  if (!stream.codec_id) {
    stream.pix_fmt2 = fourcc_to_pixel(stream.codec_tag);
    if (stream.pix_fmt2) stream.codec_id = CODEC_RAW;
  }
  stream.codec_type = codec_type_of(stream.codec_id);
  if (height < 0 && stream.codec_id == CODEC_RAW_DIB) stream.orientation = BLIT_FLIP;

  int left = size - kHeaderSize;
  if (stream.codec_tag == kWithMasks && left >= kMasksSize) {
    const uint32_t red = input.get_le32(), green = input.get_le32(), blue = input.get_le32();
    stream.pix_fmt2 = format_of_masks(stream.bits_per_coded_sample, red, green, blue);
    left -= kMasksSize;
  } else if (stream.bits_per_coded_sample <= 8 && (own_size == kVersion4 || own_size == kVersion5)) {
    // They say more about colours before the palette. In films of more colours, a codec's header may have this size.
    input.seek(start + own_size);
    left = size - own_size;
  }
  if (left > 0 && read_extradata(input, stream, left) && stream.bits_per_coded_sample <= 8) set_palette(stream);
  input.seek(start + std::max(size, 0));
}
