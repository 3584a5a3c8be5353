#include "mobiletv/kernels/code_blit_colors.h"

#include <algorithm>

#include "mobiletv/kernels/code_pixel.h"

const YuvFactors rgb_to_yuv[3] = {
    {{8421, 16515, 3211}, 16 << 15},
    {{-4850, -9535, 14385}, 128 << 15},
    {{14385, -12059, -2327}, 128 << 15},
};

IndexTable::IndexTable(PixelFormat2 format, const uint32_t* palette, const RgbInfo* to) {
  RgbInfo rgb;
  pix_fmt_to_rgb(PIX_RGB32, &rgb);
  const int mask = (1 << std::min(format.bits(), 8)) - 1;
  for (int i = 0; i < 256; ++i) {
    const int grey = (format.is_reversed() ? mask - (i & mask) : i & mask) * 255 / mask;
    const uint32_t color = format.is_palette() ? palette[i & mask] : grey * 0x010101u;
    pixels[i] = 0;
    if (to) {
      pixels[i] = rgb_convert(color, *to, rgb);
    } else {
      for (int c = 0; c < 3; ++c) {
        const auto& [factor, bias] = rgb_to_yuv[c];
        const int red = color >> 16 & 255, green = color >> 8 & 255, blue = color & 255;
        pixels[i] |= (red * factor[0] + green * factor[1] + blue * factor[2] + bias) >> 15 << 8 * c;
      }
    }
  }
}

YuvTable::YuvTable(int bits, bool full_range) {
  struct Factors {
    int luma, black;
    int blue, green_u, red, green_v;
  };
  const Factors f =
      full_range ? Factors{65794, 0, 116130, 22554, 91881, 46802} : Factors{76284, 16, 113562, 22071, 89859, 45774};
  const auto part = [](int factor, int level) { return (factor * (level - 128) + (1 << 16)) >> 17; };
  for (int i = 0; i < 256; ++i) {
    const uint8_t blue = part(f.blue, i) + 128, green_u = part(-f.green_u, i) + 128;
    const uint8_t red = part(f.red, i) + 128, green_v = part(-f.green_v, i);
    chroma[255 - i] = blue << 24 | green_u << 16 | red << 8 | green_v;
  }
  for (int i = 0; i < 380; ++i) {
    const int level = (f.luma * (i + 4 - 128 - f.black / 2) + (1 << (22 - bits))) >> (23 - bits);
    clip[i] = std::clamp(level, 0, (1 << bits) - 1);
  }
}
