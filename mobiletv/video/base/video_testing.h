#pragma once

// For tests of video decoders: streams that the codec library encodes, and the pictures that it decodes them to.
// Include from test programs only.

#include <math.h>
#include <stdio.h>
#include <stdlib.h>

#include <algorithm>
#include <random>
#include <vector>

#include "mobiletv/base/bit_stream.h"
#include "mobiletv/codec_base/codec_testing.h"

extern "C" {
#include <libavcodec/avcodec.h>
}

struct TestVideo {
  const char* encoder;  // the library's name
  int width, height;
  int pictures;
  const char* options = "";  // of the encoder: "bf=2 g=12"
  AVPixelFormat format = AV_PIX_FMT_YUV420P;
};

// Soft shapes and some grain, which move. The fields of a picture are half a step apart.
inline void draw_test_picture(AVFrame* picture, int time) {
  uint32_t random = time;
  const bool half = picture->format == AV_PIX_FMT_YUV420P || picture->format == AV_PIX_FMT_YUVJ420P;
  const int samples = picture->format == AV_PIX_FMT_RGB24 ? 3 : 1;  // of a pixel in a plane
  for (int plane = 0; plane < 3 && picture->data[plane]; ++plane) {
    const int shift = plane > 0 && half;
    for (int y = 0; y < (picture->height + shift) >> shift; ++y) {
      const int moved = 5 * time + 2 * (y & 1);
      for (int x = 0; x < samples * ((picture->width + shift) >> shift); ++x) {
        random = random * 1664525 + 1013904223;
        const int wave = abs((x + moved) % 128 - 64) + abs((y + 3 * time) % 100 - 50);
        picture->data[plane][y * picture->linesize[plane] + x] =
            40 + wave + ((x + moved) / 24 ^ y / 24) % 5 * 8 + (random >> 29);
      }
    }
  }
}

// What the container says of streams that don't tell it themselves.
struct StreamHeader {
  int width = 0, height = 0;
  std::vector<uint8_t> extradata;
  int bits_per_sample = 0;

  void apply(CodecContext& context) const {
    context.width = width;
    context.height = height;
    if (!extradata.empty()) context.set_extradata(extradata.data(), extradata.size());
  }
};

inline StreamHeader header_of(const CodecContext& context) {
  const uint8_t* const extradata = context.extradata.get();
  return {
      context.width, context.height, {extradata, extradata + context.extradata_size}, context.bits_per_coded_sample};
}

// 25 pictures a second. One packet for each, in the order of decoding.
inline std::vector<PacketPtr> encode_video(const TestVideo& video, StreamHeader* header = nullptr) {
  const AVCodec* const encoder = avcodec_find_encoder_by_name(video.encoder);
  AVCodecContext* codec = avcodec_alloc_context3(encoder);
  codec->width = video.width;
  codec->height = video.height;
  codec->pix_fmt = video.format;
  codec->time_base = {1, 25};
  codec->sample_aspect_ratio = {4, 3};
  codec->thread_count = 1;
  AVDictionary* options = nullptr;
  av_dict_parse_string(&options, video.options, "=", " ", 0);
  if (avcodec_open2(codec, encoder, &options) < 0 || av_dict_count(options) > 0) {
    fprintf(stderr, "%s does not take these options: %s\n", video.encoder, video.options);
    abort();
  }
  av_dict_free(&options);
  if (header) *header = {video.width, video.height, {codec->extradata, codec->extradata + codec->extradata_size}};

  std::vector<PacketPtr> packets;
  AVPacket* packet = av_packet_alloc();
  AVFrame* picture = av_frame_alloc();
  picture->width = video.width;
  picture->height = video.height;
  picture->format = video.format;
  av_frame_get_buffer(picture, 0);
  for (int time = 0; time <= video.pictures; ++time) {
    av_frame_make_writable(picture);
    draw_test_picture(picture, time);
    picture->pts = time;
    avcodec_send_frame(codec, time < video.pictures ? picture : nullptr);
    for (; avcodec_receive_packet(codec, packet) == 0; av_packet_unref(packet)) {
      const uint32_t flags = packet->flags & AV_PKT_FLAG_KEY ? uint32_t{PACKET_KEY} : 0;
      packets.push_back(make_packet(packet->data, packet->size, packet->pts * 40, flags));
    }
  }
  av_packet_free(&packet);
  av_frame_free(&picture);
  avcodec_free_context(&codec);
  return packets;
}

struct TestPicture {
  int64_t time;
  int width, height;
  std::vector<uint8_t> samples;
  bool operator==(const TestPicture&) const = default;
};

inline TestPicture copy_picture(int64_t time, int width, int height, uint8_t* const* planes, const int* linesizes) {
  TestPicture picture = {time, width, height, {}};
  for (int i = 0; i < 3; ++i) {
    const int shift = i > 0;
    for (int y = 0; y < (height + shift) >> shift; ++y) {
      const uint8_t* const line = planes[i] + y * linesizes[i];
      picture.samples.insert(picture.samples.end(), line, line + ((width + shift) >> shift));
    }
  }
  return picture;
}

// The 4:2:0 picture that the last packet gave.
inline TestPicture copy_output(const CodecContext& context) {
  const int linesizes[] = {context.out_linesize, context.out_linesize, context.out_linesize};
  return copy_picture(context.out_pts, context.width, context.height, context.out_data, linesizes);
}

inline AVCodecContext* open_library_decoder(AVCodecID id, const StreamHeader& header = {}, int error_checks = 0) {
  const AVCodec* const decoder = avcodec_find_decoder(id);
  AVCodecContext* codec = avcodec_alloc_context3(decoder);
  codec->thread_count = 1;
  codec->width = header.width;
  codec->height = header.height;
  codec->bits_per_coded_sample = header.bits_per_sample;
  codec->extradata_size = header.extradata.size();
  codec->extradata = static_cast<uint8_t*>(av_mallocz(header.extradata.size() + AV_INPUT_BUFFER_PADDING_SIZE));
  std::copy(header.extradata.begin(), header.extradata.end(), codec->extradata);
  codec->err_recognition |= error_checks;
  avcodec_open2(codec, decoder, nullptr);
  return codec;
}

// What the library decodes into buffers of its own. If asked to, it gives up at the first packet that is damaged.
inline std::vector<TestPicture> decode_plainly(AVCodecID id, const std::vector<PacketPtr>& packets,
                                               const StreamHeader& header = {}, bool until_damage = false) {
  AVCodecContext* codec = open_library_decoder(id, header, until_damage ? AV_EF_EXPLODE | AV_EF_BITSTREAM : 0);
  AVPacket* packet = av_packet_alloc();
  AVFrame* frame = av_frame_alloc();
  std::vector<TestPicture> pictures;
  bool damaged = false;
  for (const PacketPtr& source : packets) {
    packet->data = source->data();
    packet->size = source->size;
    packet->pts = source->pts;
    damaged |= avcodec_send_packet(codec, packet) < 0;
    while (avcodec_receive_frame(codec, frame) == 0) {
      damaged |= frame->decode_error_flags != 0;
      if (damaged && until_damage) break;
      pictures.push_back(copy_picture(frame->pts, frame->width, frame->height, frame->data, frame->linesize));
    }
    if (damaged && until_damage) break;
  }
  av_frame_free(&frame);
  av_packet_free(&packet);
  avcodec_free_context(&codec);
  return pictures;
}

// How alike two pictures of the same size are, in dB. Equal ones have 100.
inline double psnr(const TestPicture& a, const TestPicture& b) {
  if (a.samples.size() != b.samples.size()) return 0;
  double error = 0;
  for (size_t i = 0; i < a.samples.size(); ++i) error += (a.samples[i] - b.samples[i]) * (a.samples[i] - b.samples[i]);
  return error == 0 ? 100 : 10 * log10(255 * 255 * a.samples.size() / error);
}

// That of the pair of pictures that differs most; 0 when there are more of one kind.
inline double least_psnr(const std::vector<TestPicture>& a, const std::vector<TestPicture>& b) {
  if (a.size() != b.size()) return 0;
  double least = 100;
  for (size_t i = 0; i < a.size(); ++i) least = std::min(least, psnr(a[i], b[i]));
  return least;
}

// A stream for one of the player's decoders, and the pictures that have come out.
template <typename Codec>
struct DecodedStream {
  DecodedStream() = default;  // to be described and bound
  explicit DecodedStream(uint32_t codec_id, const StreamHeader& header = {}) {
    context.codec_id = codec_id;
    header.apply(context);
    bind_codec<Codec>(context);
  }

  int decode(const FFAVPacket& packet) {
    const int result = avcodec_decode_frame(context, packet);
    if (context.out_linesize) pictures.push_back(copy_output(context));
    return result;
  }
  // At the end of the stream: what still waits. Returns how many pictures that are.
  int drain() {
    int count = 0;
    for (; context.decoder->codec_drain(); ++count) pictures.push_back(copy_output(context));
    return count;
  }

  CodecContext context;
  std::vector<TestPicture> pictures;
};

// Lets the player's decoder and the library decode sequences of three pictures whose headers are sound, with random
// bits behind. write_header(out, sequence, picture) writes those of picture 0, which is intra, and of the other two.
// What the library finds damaged isn't compared. Returns the share of pictures that are as alike as `least` dB.
template <typename Codec, typename WriteHeader>
double compare_random_pictures(uint32_t codec_id, AVCodecID library_id, const StreamHeader& header, double least,
                               WriteHeader write_header) {
  av_log_set_level(AV_LOG_QUIET);
  DecodedStream<Codec> stream(codec_id, header);
  std::minstd_rand random;
  std::vector<uint8_t> room(2000);
  int compared = 0, alike = 0;
  for (int sequence = 0; sequence < 48; ++sequence) {
    std::vector<PacketPtr> packets;
    for (int picture = 0; picture < 3; ++picture) {
      BitOutStream out;
      out.reset(room.data(), room.size());
      write_header(out, sequence, picture);
      while (out.position() < room.size() - 8) out.put_bits(random() >> 8 & 0xFFFF, 16);
      out.flush_bits();
      out.flush();
      packets.push_back(make_packet(room.data(), out.position()));
    }
    const std::vector<TestPicture> truth = decode_plainly(library_id, packets, header, true);
    stream.pictures.clear();
    for (const PacketPtr& packet : packets) stream.decode(*packet);
    for (size_t i = 0; i < truth.size(); ++i) {
      ++compared;
      alike += i < stream.pictures.size() && psnr(truth[i], stream.pictures[i]) >= least;
    }
  }
  av_log_set_level(AV_LOG_INFO);
  return compared < 60 ? 0 : double(alike) / compared;
}
