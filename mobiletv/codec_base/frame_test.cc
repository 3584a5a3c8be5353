#include "mobiletv/codec_base/frame.h"

#include <gtest/gtest.h>
#include <string.h>

#include "mobiletv/codec_base/codec_context.h"

namespace {

TEST(FrameTest, BuffersHoldAllPlanesAndABorder) {
  struct Case {
    PixelFormat2 format;
    int width, height, edge;
    int linesize;
    int planes[3];  // from the start of the block
  };
  constexpr int kLuma = 240 * 208;
  for (const Case& c :
       {Case{PIX_YUV420, 176, 144, 32, 240, {32 * 240 + 32, kLuma + 16 * 240 + 16, kLuma + 16 * 240 + 136}},
        {PIX_YUV420, 176, 144, 0, 176, {0, 176 * 144, 176 * 144 + 88}},
        {PIX_YUV420_TWO_PLANES, 20, 20, 0, 32, {0, 32 * 32}},
        {0x10864, 32, 16, 0, 32, {0, 32 * 16, 32 * 16 + 16}},  // half as many columns of chroma
        {0x864, 32, 16, 16, 64, {16 * 64 + 16, 64 * 64 + 16, 64 * 112 + 16}},
        {PIX_RGB24, 10, 5, 0, 32, {0}}}) {
    SCOPED_TRACE(c.format.code);
    AVFrame2 frame;
    avcodec_alloc_buffer(&frame, c.format, c.width, c.height, c.edge, c.edge);
    EXPECT_EQ(frame.linesize, c.linesize);
    for (int i = 0; i < c.format.planes(); ++i) EXPECT_EQ(frame.planes[i] - frame.block.get(), c.planes[i]) << i;
    EXPECT_EQ(*frame.planes[0], 0);
    if (c.format.planes() > 1) {
      EXPECT_EQ(*frame.planes[1], 128);
    }
  }
}

TEST(FrameTest, ReleasedFramesAreUsedAgain) {
  CodecContext context;
  context.pix_fmt2 = PIX_YUV420;
  ASSERT_TRUE(set_picture_size(context, 32, 32));
  AVFrame2 frames[FramePool::kFrames + 1];
  for (int i = 0; i < 3; ++i) ASSERT_EQ(avcodec_get_frame(context, &frames[i]), 0);
  uint8_t* const first = frames[0].planes[0];
  avcodec_release_frame(context, &frames[0]);
  EXPECT_EQ(frames[0].planes[0], nullptr);
  avcodec_release_frame(context, &frames[0]);  // nothing is given back twice
  EXPECT_EQ(context.frames.in_use, 2);
  EXPECT_EQ(avcodec_get_frame(context, &frames[0]), 0);
  EXPECT_EQ(frames[0].planes[0], first);

  for (int i = 3; i < FramePool::kFrames; ++i) EXPECT_EQ(avcodec_get_frame(context, &frames[i]), 0);
  EXPECT_LT(avcodec_get_frame(context, &frames[FramePool::kFrames]), 0);

  // A buffer never serves pictures that it has no room for.
  avcodec_release_frame(context, &frames[1]);
  context.pix_fmt2 = 0x864;
  EXPECT_EQ(avcodec_get_frame(context, &frames[1]), 0);
  EXPECT_EQ(frames[1].planes[2] - frames[1].planes[1], 64 * 64);
  memset(frames[1].planes[2], 1, 32 * 64);
  avcodec_free_frames(context);
  EXPECT_EQ(avcodec_get_frame(context, &frames[0]), 0);
}

}  // namespace
