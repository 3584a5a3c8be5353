#pragma once

// For tests of H.264 streams. Include from *_test.cc files only.

#include <gtest/gtest.h>

#include <vector>

#include "mobiletv/video/codec_testing.h"

extern "C" {
#include <libavcodec/avcodec.h>
#include <libavutil/opt.h>
}

struct H264TestStream {
  int width, height;
  int pictures;
  const char* options = "";  // of the encoder
  AVPixelFormat format = AV_PIX_FMT_YUV420P;
};

// A moving pattern, 25 pictures a second, two B pictures after each other. One packet for each picture, in the order of
// decoding.
inline std::vector<PacketPtr> encode_h264(const H264TestStream& stream) {
  const AVCodec* const x264 = avcodec_find_encoder_by_name("libx264");
  AVCodecContext* codec = avcodec_alloc_context3(x264);
  codec->width = stream.width;
  codec->height = stream.height;
  codec->pix_fmt = stream.format;
  codec->time_base = {1, 25};
  codec->sample_aspect_ratio = {4, 3};
  codec->thread_count = 1;
  codec->max_b_frames = 2;
  av_opt_set(codec->priv_data, "preset", "veryfast", 0);
  const std::string options = std::string("b-pyramid=none:b-adapt=0:scenecut=0:") + stream.options;
  av_opt_set(codec->priv_data, "x264-params", options.c_str(), 0);
  EXPECT_EQ(avcodec_open2(codec, x264, nullptr), 0);

  std::vector<PacketPtr> packets;
  AVPacket* packet = av_packet_alloc();
  const auto receive = [&] {
    while (avcodec_receive_packet(codec, packet) == 0) {
      const uint32_t flags = packet->flags & AV_PKT_FLAG_KEY ? uint32_t{PACKET_KEY} : 0;
      packets.push_back(make_packet(packet->data, packet->size, packet->pts * 40, flags));
      av_packet_unref(packet);
    }
  };
  AVFrame* picture = av_frame_alloc();
  for (int time = 0; time < stream.pictures; ++time) {
    picture->width = stream.width;
    picture->height = stream.height;
    picture->format = stream.format;
    picture->pts = time;
    av_frame_get_buffer(picture, 0);
    for (int plane = 0; plane < 3; ++plane) {
      const bool half = plane > 0 && stream.format == AV_PIX_FMT_YUV420P;
      for (int y = 0; y < (stream.height + half) >> half; ++y) {
        for (int x = 0; x < (stream.width + half) >> half; ++x) {
          const int texture = (x * x + y * y + plane * 50) / 37 & 31;
          picture->data[plane][y * picture->linesize[plane] + x] = 40 + 2 * (x + time * 3) % 90 + y % 80 + texture;
        }
      }
    }
    EXPECT_EQ(avcodec_send_frame(codec, picture), 0);
    av_frame_unref(picture);
    receive();
  }
  avcodec_send_frame(codec, nullptr);
  receive();
  av_frame_free(&picture);
  av_packet_free(&packet);
  avcodec_free_context(&codec);
  return packets;
}
