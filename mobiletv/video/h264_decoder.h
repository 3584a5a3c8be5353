#pragma once

#include "mobiletv/video/codec_context.h"

struct AVBufferRef;
struct AVCodecContext;
struct AVFrame;
struct AVPacket;

// Decodes H.264 with libavcodec, which puts its pictures into the frames of the stream. Packets hold one picture each,
// in units with start codes. Pictures come out in the order of display, each with the time of its own packet: with B
// pictures, that begins with a later packet. While the context's `decode_late` is set, only pictures that others refer
// to are decoded. 8-bit 4:2:0 is all that is accepted.
class H264DecoderFF : public Decoder {
 public:
  ~H264DecoderFF() override;

  int codec_init() override;
  int codec_frame(const uint8_t* data, int size) override;
  void codec_flush() override;
  int most_held_pictures() const override { return 16; }

 private:
  static int get_buffer(AVCodecContext* codec, AVFrame* picture, int flags);
  static void release_buffer(void* context, uint8_t* luma);
  int take_frame(AVFrame* picture);
  int output_picture();

  AVCodecContext* codec_ = nullptr;
  bool ended_ = false;  // an empty packet came: only what waits comes out
  AVPacket* packet_ = nullptr;
  AVFrame* picture_ = nullptr;  // what came out last
};
