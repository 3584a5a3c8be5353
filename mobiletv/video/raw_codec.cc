#include "mobiletv/video/raw_codec.h"

#include "mobiletv/codec_base/codec_tags.h"

namespace {

PixelFormat2 format_of_depth(int bits, bool palette) {
  if (palette && bits <= 8) return (PIX_PALETTE & 0xFF) | bits << 8;
  switch (bits) {
    case 16:
      return PIX_RGB555;
    case 24:
      return PIX_RGB24;
    case 32:
      return PIX_RGB32;
    default:
      return 0;
  }
}

}  // namespace

int RawDecoder::codec_init() {
  PixelFormat2& format = context->pix_fmt2;
  if (!format) format = format_of_depth(context->bits_per_coded_sample, static_cast<bool>(context->palette));
  return format ? 0 : -1;
}

int RawDecoder::codec_frame(const uint8_t* data, int size) {
  const PixelFormat2 format = context->pix_fmt2;
  const int height = context->coded_height;
  const bool from_bottom = context->codec_id == CODEC_RAW_DIB && format.planes() == 1;
  const bool shares_colours = format.planes() == 1 && format.is_yuv() && format.bits() == 16;  // by two pixels
  const bool is_quicktime = context->codec_tag == fourcc("raw ");
  const int unit = from_bottom || shares_colours ? 4 : 1;
  int linesize = ((context->coded_width * format.bits() + 7) / 8 + unit - 1) & -unit;
  if (is_quicktime && planar_size(format, linesize + 1, height) <= size) linesize += linesize & 1;
  if (planar_size(format, linesize, height) > size) return -1;

  AVFrame2 picture;
  picture.planes[0] = const_cast<uint8_t*>(data);
  if (is_quicktime && format == PIX_RGBA) ++picture.planes[0];  // its pixels begin with their opacity
  picture.linesize = linesize;
  if (from_bottom) {
    picture.planes[0] += (height - 1) * linesize;
    picture.linesize = -linesize;
  }
  fill_planar(format, picture.planes, linesize, height);
  context->set_output(picture);
  return 0;
}
