#include "mobiletv/codec_base/codec_context.h"

#include <string.h>

#include <algorithm>
#include <iterator>
#include <utility>

#include "mobiletv/codec_base/codec_tags.h"

namespace {

// Completes what the container says of the stream. False when its picture can't be decoded.
bool prepare(CodecContext& context) {
  context.codec_type = codec_type_of(context.codec_id);
  if (context.codec_type != CODEC_TYPE_VIDEO) return true;
  if (context.codec_tag == 0) context.codec_tag = codec_get_tag(codec_bmp_tags, context.codec_id);
  if (context.coded_width && context.coded_height) {
    return set_picture_size(context, context.coded_width, context.coded_height);
  }
  if (context.width && context.height) return set_picture_size(context, context.width, context.height);
  context.width = context.height = 0;  // the stream itself will tell
  return true;
}

template <typename Kind>
bool bind(CodecContext& context, const AVCodecInfo<Kind>* row, ObjectPtr<Kind>& place) {
  if (!prepare(context)) return false;
  for (; row->create; ++row) {
    if (row->codec_id != CODEC_NONE && row->codec_id != context.codec_id) continue;
    ObjectPtr<Kind> codec = row->create();
    codec->context = &context;
    if (codec->codec_init() == 0) {
      place = std::move(codec);
      return true;
    }
    codec.reset();
    avcodec_free_frames(context);
  }
  return false;
}

void finish_picture(CodecContext& context, const FFAVPacket& packet) {
  if (context.pix_fmt2.is_palette()) context.out_data[1] = reinterpret_cast<uint8_t*>(context.palette.get());
  const bool shown = context.width && context.height && (context.out_data[1] || !context.pix_fmt2.is_palette());
  if (!shown) context.out_linesize = 0;
  if (context.out_linesize && context.out_pts == NO_TIME) context.out_pts = packet.pts;
}

void finish_sound(CodecContext& context, const FFAVPacket& packet) {
  if (packet.pts != NO_TIME) {
    context.audio_pts = packet.pts;
    context.audio_bytes = 0;
  }
  context.audio_bytes += context.out_linesize;
  context.out_channels = context.channels;
  context.out_sample_rate = context.sample_rate;
}

}  // namespace

void CodecContext::set_output(const AVFrame2& frame) {
  std::copy(frame.planes, std::end(frame.planes), out_data);
  out_linesize = frame.linesize;
  out_pts = NO_TIME;
}

void CodecContext::set_extradata(const void* data, int size) {
  extradata.reset(static_cast<uint8_t*>(pool_alloc(nullptr, uint64_t{uint32_t(size)} + FFAVPacket::kPadding)));
  memcpy(extradata.get(), data, size);
  extradata_size = size;
}

bool avcodec_build(CodecContext& context, const AVCodecInfo<Decoder>* table) {
  return bind(context, table, context.decoder);
}

bool avcodec_build(CodecContext& context, const AVCodecInfo<Encoder>* table) {
  return bind(context, table, context.encoder);
}

int avcodec_decode_frame(CodecContext& context, const FFAVPacket& packet) {
  context.cur_pkt = &packet;
  context.out_linesize = 0;
  context.out_pts = NO_TIME;
  if (packet.flags & PACKET_KEY) context.error_count = 0;
  const int used = context.decoder->codec_frame(packet.data(), packet.size);
  if (used < 0) {
    context.out_linesize = 0;
    ++context.error_count;
  }
  if (context.codec_type == CODEC_TYPE_VIDEO) finish_picture(context, packet);
  if (context.codec_type == CODEC_TYPE_AUDIO) finish_sound(context, packet);
  context.cur_pkt = nullptr;
  return used;
}

void avcodec_flush(CodecContext& context) {
  context.audio_pts = NO_TIME;
  if (context.decoder) context.decoder->codec_flush();
}
