#include "mobiletv/demux/raw_picture.h"

FFAVStream* add_picture_stream(FormatContext& format, int64_t width, int64_t height, PixelFormat2 pixels) {
  FFAVStream* const stream = format.av_new_stream();
  stream->codec_type = CODEC_TYPE_VIDEO;
  stream->codec_id = CODEC_RAW;
  stream->pix_fmt2 = pixels;
  stream->bits_per_coded_sample = pixels.bits();
  if (pixels.is_palette()) stream->palette.reset(pool_array<uint32_t>(nullptr, 256));
  return set_picture_size(*stream, width, height) ? stream : nullptr;
}

int picture_row_size(const FFAVStream& stream) { return (stream.width * stream.pix_fmt2.bits() + 7) / 8; }

PacketPtr new_picture(const FFAVStream& stream, int64_t time) {
  PacketPtr picture = packet_new(stream.height * picture_row_size(stream));
  picture->stream_index = stream.stream_index;
  picture->flags = PACKET_KEY;
  picture->pts = time;
  return picture;
}
