#pragma once

#include <stdint.h>

#include "mobiletv/base/pixel_format.h"
#include "mobiletv/base/pool.h"

struct CodecContext;

// A picture in memory. All planes of a decoded one have the same stride: of a 4:2:0 picture, U lies in the left half of
// each chroma row and V in the right half. The stride is negative when the picture is stored from the bottom.
struct AVFrame2 {
  uint8_t* planes[4] = {};
  int linesize = 0;
  PoolPtr<uint8_t> block;  // the pixels, where the frame owns them
  int block_size = 0;
};

// The frames that a stream's decoder works with. A frame that is given back keeps its buffer for the next user.
struct FramePool {
  static constexpr int kFrames = 32;
  AVFrame2 frames[kFrames];  // those in use first
  int in_use = 0;
};

// Room for a whole picture and a border of `edge_x` bytes at its sides and `edge_y` rows above and below; chroma is
// neutral, everything else 0. Rows begin at multiples of 16 bytes.
void avcodec_alloc_buffer(AVFrame2* frame, PixelFormat2 format, int width, int height, int edge_x, int edge_y);

// Takes a frame of the context's present size and pixel format from its pool. The frame that is filled doesn't own its
// pixels, which are those of its last user. Below 0 when all are in use, or none can be so large.
int avcodec_get_frame(CodecContext& context, AVFrame2* frame);
// The same for a picture that is larger than what will be shown of it.
int avcodec_get_frame(CodecContext& context, int width, int height, AVFrame2* frame);
// Gives the frame back, if it is one of the pool's, and clears its planes.
void avcodec_release_frame(CodecContext& context, AVFrame2* frame);
// Takes back all frames and frees their buffers, as when pictures get another size. The context has no picture then.
void avcodec_free_frames(CodecContext& context);

// In a pixel format: V lies before U.
constexpr uint32_t PIX_SWAPPED_CHROMA = 0x10;

// The places of the other planes in a picture that lies in memory in one piece, from planes[0] on; and the bytes that
// it takes there.
void fill_planar(PixelFormat2 format, uint8_t** planes, int linesize, int height);
int64_t planar_size(PixelFormat2 format, int linesize, int height);
