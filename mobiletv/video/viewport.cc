#include "mobiletv/video/viewport.h"

#include <algorithm>
#include <utility>

#include "mobiletv/base/av_flags.h"

namespace {

struct Size {
  int64_t width;
  int64_t height;
};

// value x to / from, rounded to the nearest
int64_t scaled(int64_t value, int64_t to, int64_t from) { return from ? (value * to + from / 2) / from : 0; }

// Width and height of the whole picture as it should look.
Size aspect_of(const CodecContext& context) {
  const Ratio& sample = context.sample_aspect_ratio;
  if (sample.num < 1 || sample.den < 1) return {context.width, context.height};
  if (context.codec_id == CODEC_MPEG1 || context.codec_id == CODEC_MPEG2) return {sample.num, sample.den};
  return {int64_t{context.width} * sample.num, int64_t{context.height} * sample.den};
}

}  // namespace

void avcodec_align_viewport(const CodecContext& context, Rect_zorv* rectangle, int mode, int shift) {
  const auto up = [shift](int position) { return (position + (1 << shift) - 1) >> shift; };
  int left = up(rectangle->left), top = up(rectangle->top);
  Size room = {std::max(0, (rectangle->right >> shift) - left), std::max(0, (rectangle->bottom >> shift) - top)};
  if (av_flags & AV_FLAG_KEEP_ASPECT) {
    Size picture = {context.width >> shift, context.height >> shift};
    Size aspect = aspect_of(context);
    if (mode & VIEWPORT_TURNED) {
      std::swap(picture.width, picture.height);
      std::swap(aspect.width, aspect.height);
    }
    Size fitted = {scaled(aspect.width, room.height, aspect.height), room.height};
    if (fitted.width > room.width) fitted = {room.width, scaled(aspect.height, room.width, aspect.width)};
    if (fitted.width > picture.width && fitted.height > picture.height && !(av_flags & AV_FLAG_ENLARGE)) {
      fitted = {picture.width, scaled(aspect.height, picture.width, aspect.width)};
    }
    left += (room.width - fitted.width) >> 1;
    top += (room.height - fitted.height) >> 1;
    room = fitted;
  }
  *rectangle = {left << shift, top << shift, int(left + room.width) << shift, int(top + room.height) << shift};
}
