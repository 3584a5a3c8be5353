/*
 * Translates a pixel format with its step and stride into a kind and one BlitPlane for each
 * component, the form in which blitters take pictures. Combinations that fit no case leave the
 * kind at UNKNOWN, although rgb and the planes have been filled in by then.
 */
#include "mobiletv/kernels/code_blit_picture.h"

#include <utility>

namespace {

bool is_packed_rgb(int bits, const RgbInfo& rgb) {
  const uint32_t* width = rgb.width;
  return (bits == 8 || bits == 16 || bits == 24 || bits == 32) && width[0] && width[1] && width[2] &&
         width[0] + width[1] + width[2] <= unsigned(bits);
}

}  // namespace

BlitPicture::BlitPicture(PixelFormat2 format, int step, int stride, const int32_t (&distance)[2])
    : kind(UNKNOWN), bits(format.bits()) {
  if (step == 0) step = (bits + 7) / 8;
  for (BlitPlane& plane : planes) plane = {0, step, stride, 0, 0};
  pix_fmt_to_rgb(format, &rgb);

  const int count = format.planes();
  if (count > 1) {
    const bool interleaved = format.chroma_step_shift() == 1;
    if (bits != 8 || interleaved != (count == 2)) return;
    if (format.is_yuv()) kind = YUV;
    if (format.is_rgb() && count > 2) kind = PLANAR_RGB;
    planes[1] = {distance[0], step << interleaved, format.chroma_linesize(stride), format.chroma_shift_x(),
                 format.chroma_shift_y()};
    planes[2] = planes[1];
    planes[2].offset += interleaved ? step : distance[1];
    if (interleaved && format.is_reversed()) std::swap(planes[1], planes[2]);
  } else if (format.is_yuv() && bits == 24) {
    kind = YUV;
    planes[1].offset = 1;
    planes[2].offset = 2;
    bits = 8;
  } else if (format.is_yuv() && bits == 16) {
    kind = YUV;
    // These bits are not a shift here but the byte where U lies among the four of two pixels. With
    // 1, Y starts at 0, U at 1 and V at 3; with 0, Y starts at 1, U at 0 and V at 2.
    const int u = format.chroma_shift_x() & 3;
    planes[0].offset = ~u & 1;
    planes[1] = {u, 2 * step, stride, 1, 0};
    planes[2] = {u ^ 2, 2 * step, stride, 1, 0};
    bits = 8;
  } else if (format.is_rgb() && is_packed_rgb(bits, rgb)) {
    kind = PACKED_RGB;
    for (int i = 0; i < 3; ++i) planes[i].offset = rgb.shift[i] / 8;
  } else if (!format.is_rgb() && !format.is_yuv() && (bits == 1 || bits == 2 || bits == 4 || bits == 8 || bits == 16)) {
    kind = INDEXED;
    // Two bits give 4 pixels and a shift of 2, while 8 and 16 bits leave it at 0.
    for (int pixels = 8 / bits; pixels > 1; pixels /= 2) ++planes[0].shift_x;  // those in a byte
  }
}
