#include "mobiletv/video/reference_pictures.h"

#include <algorithm>
#include <utility>

bool ReferencePictures::take_frames(CodecContext& context, int width, int height, int count) {
  avcodec_free_frames(context);
  forget();
  return std::all_of(frames, frames + count,
                     [&](AVFrame2& frame) { return avcodec_get_frame(context, width, height, &frame) == 0; });
}

void ReferencePictures::begin(int picture_type) {
  if (picture_type == PICTURE_B) {
    current = kB;
    return;
  }
  std::swap(past, future);
  current = future;
  count_ = std::min(count_ + 1, 2);
}

const AVFrame2* ReferencePictures::shown(bool reorders) const {
  if (current != kB && !reorders) return &frames[future];
  if (!complete()) return nullptr;
  return &frames[current == kB ? kB : past];
}

bool ReferencePictures::drain(CodecContext& context) {
  if (std::exchange(count_, 0) == 0) return false;
  context.set_output(frames[future]);
  return true;
}
