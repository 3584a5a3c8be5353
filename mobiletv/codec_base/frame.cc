#include "mobiletv/codec_base/frame.h"

#include <string.h>

#include <algorithm>
#include <iterator>
#include <utility>

#include "mobiletv/base/mem_manager.h"
#include "mobiletv/codec_base/codec_context.h"

namespace {

// The value divided by 2^shift, rounded up.
constexpr int ceil_shift(int value, int shift) { return (value + (1 << shift) - 1) >> shift; }

// A picture buffer: the luma plane, then groups of chroma planes that lie side by side in lines as long as luma's.
struct BufferLayout {
  BufferLayout(PixelFormat2 format, int width, int height, int edge_x, int edge_y) : edge_x(edge_x), edge_y(edge_y) {
    const int rows = ceil_shift(height, 4) * 16 + 2 * edge_y;
    linesize = ceil_shift(ceil_shift(width * format.bits(), 3), 4) * 16 + 2 * edge_x;
    luma_size = int64_t{linesize} * rows;
    if (format.planes() > 1) {
      chroma_planes = format.planes() - 1;
      shift_x = format.chroma_shift_x() - format.chroma_step_shift();
      shift_y = format.chroma_shift_y();
    }
    group_size = int64_t{linesize} * (rows >> shift_y);
    size = luma_size + ceil_shift(chroma_planes, shift_x) * group_size;
  }

  void place_planes(AVFrame2* frame) const {
    frame->linesize = linesize;
    frame->planes[0] = frame->block.get() + edge_y * linesize + edge_x;
    uint8_t* const chroma = frame->block.get() + luma_size + (edge_y >> shift_y) * linesize + (edge_x >> shift_x);
    for (int i = 0; i < 3; ++i) {
      const int place = i & ((1 << shift_x) - 1);
      frame->planes[i + 1] =
          i < chroma_planes ? chroma + (i >> shift_x) * group_size + place * (linesize >> shift_x) : nullptr;
    }
  }

  int edge_x, edge_y;
  int linesize;
  int chroma_planes = 0;
  int shift_x = 0, shift_y = 0;
  int64_t luma_size, group_size, size;
};

void alloc_buffer(AVFrame2* frame, const BufferLayout& layout) {
  frame->block.reset();
  frame->block_size = 0;
  frame->block.reset(static_cast<uint8_t*>(pool_alloc(nullptr, layout.size)));
  frame->block_size = layout.size;
  memset(frame->block.get() + layout.luma_size, 128, layout.size - layout.luma_size);
}

// A frame of the context's pool. Motion compensation may read the border without a test.
BufferLayout frame_layout(const CodecContext& context, int width, int height) {
  constexpr int kEdge = 16;
  return BufferLayout(context.pix_fmt2, width, height, kEdge, kEdge);
}

constexpr int kLargestSide = 4095;
constexpr int64_t kLargestBuffer = (1 << MemManager::kLargestClass) - sizeof(MemCell);

}  // namespace

void avcodec_alloc_buffer(AVFrame2* frame, PixelFormat2 format, int width, int height, int edge_x, int edge_y) {
  const BufferLayout layout(format, width, height, edge_x, edge_y);
  alloc_buffer(frame, layout);
  layout.place_planes(frame);
}

int avcodec_get_frame(CodecContext& context, AVFrame2* frame) {
  return avcodec_get_frame(context, context.width, context.height, frame);
}

int avcodec_get_frame(CodecContext& context, int width, int height, AVFrame2* frame) {
  FramePool& pool = context.frames;
  const BufferLayout layout = frame_layout(context, width, height);
  if (pool.in_use == FramePool::kFrames || layout.size > kLargestBuffer) return -1;
  AVFrame2& free = pool.frames[pool.in_use];
  if (free.block_size != layout.size) alloc_buffer(&free, layout);
  layout.place_planes(&free);
  std::copy(free.planes, std::end(free.planes), frame->planes);
  frame->linesize = free.linesize;
  ++pool.in_use;
  return 0;
}

void avcodec_release_frame(CodecContext& context, AVFrame2* frame) {
  FramePool& pool = context.frames;
  AVFrame2* const end = pool.frames + pool.in_use;
  AVFrame2* const own =
      std::find_if(pool.frames, end, [&](const AVFrame2& other) { return other.planes[0] == frame->planes[0]; });
  if (own != end) {
    std::swap(*own, *(end - 1));
    --pool.in_use;
  }
  std::fill(frame->planes, std::end(frame->planes), nullptr);
}

void avcodec_free_frames(CodecContext& context) {
  for (AVFrame2& frame : context.frames.frames) frame = {};
  context.frames.in_use = 0;
  context.set_output({});
}

void fill_planar(PixelFormat2 format, uint8_t** planes, int linesize, int height) {
  if (format.planes() < 2) return;
  planes[1] = planes[0] + linesize * height;
  if (format.planes() < 3) return;
  const int shift = format.chroma_shift_x(), rows = ceil_shift(height, format.chroma_shift_y());
  const bool side_by_side = format.chroma_stride_shift() != shift;
  planes[2] = planes[1] + (side_by_side ? linesize >> shift : format.chroma_linesize(linesize) * rows);
  if (format & PIX_SWAPPED_CHROMA) std::swap(planes[1], planes[2]);
}

int64_t planar_size(PixelFormat2 format, int linesize, int height) {
  const int64_t luma = int64_t{linesize} * height;
  if (format.planes() < 2) return luma;
  const bool separate = format.planes() > 2 && format.chroma_stride_shift() == format.chroma_shift_x();
  return luma + int64_t{separate + 1} * format.chroma_linesize(linesize) * ceil_shift(height, format.chroma_shift_y());
}

bool set_picture_size(CodecContext& context, int64_t coded_width, int64_t coded_height) {
  const auto shifted = [&](int64_t size) { return -(-size >> context.lowres); };
  const int64_t width = shifted(coded_width), height = shifted(coded_height);
  if (std::min(width, height) < 1 || std::max(width, height) > kLargestSide) return false;
  if (frame_layout(context, width, height).size > kLargestBuffer) return false;
  if (width != context.width || height != context.height) context.set_output({});
  context.width = width;
  context.height = height;
  context.coded_width = coded_width;
  context.coded_height = coded_height;
  return true;
}
