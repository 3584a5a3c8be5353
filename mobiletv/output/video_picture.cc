#include "mobiletv/output/video_picture.h"

#include <algorithm>
#include <iterator>

#include "mobiletv/codec_base/codec_context.h"
#include "mobiletv/kernels/code_blit.h"

VideoPicture::VideoPicture(const CodecContext& video)
    : linesize(video.out_linesize),
      width(video.width),
      height(video.height),
      format(video.pix_fmt2),
      orientation(video.orientation),
      interlaced(video.interlaced),
      full_range(video.full_range) {
  std::copy(std::begin(video.out_data), std::end(video.out_data), planes);
  if (format.is_palette()) planes[1] = reinterpret_cast<const uint8_t*>(video.palette.get());
}

void blit_picture(const VideoPicture& picture, const Surface& surface) {
  BlitConfig config = {};
  config.dst_width = surface.width;
  config.dst_height = surface.height;
  config.dst_step = surface.layout.step;
  config.dst_stride = surface.layout.stride;
  config.dst_format = surface.layout.format;
  config.src_format = picture.format;
  config.src_width = picture.width;
  config.src_height = picture.height;
  config.src_stride = picture.linesize;
  config.transform = picture.orientation;
  config.line_shift = picture.interlaced;
  config.full_range = picture.full_range;
  uint8_t* const planes[4] = {surface.pixels};
  code_blit(planes, picture.planes, config);
}
