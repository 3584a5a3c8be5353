#include <stdint.h>

#include "base/log_message.h"
#include "editing/filters/apply_3d_lookup.h"
#include "editing/filters/pop_blender.h"
#include "editing/filters/rgb_to_ycbcr.h"
#include "editing/filters/vignette_v2_filter.h"
#include "util/benchmark.h"
#include "util/pixel_bytes.h"

namespace {

// An image with some noise on a smooth ground, like a photo.
struct Image : PixelBytes {
  Image(Layout layout, int width, int height, int channels) : PixelBytes(layout) {
    CHECK(InitFromDimensions(width, height, channels, 1, 32));
    uint32_t random = 1;
    for (int y = 0; y < height; ++y) {
      for (int x = 0; x < width; ++x) {
        for (int c = 0; c < channels; ++c) {
          random = random * 1664525 + 1013904223;
          *ElementAt<uint8_t>(*buffer(), x, y, c) = (x >> (c + 4)) + y / 32 + (random >> 29);
        }
      }
    }
  }
};

// Measures a stage of a photo with 12 megapixels: apply(photo, result) returns its status.
template <class Stage>
double Measure(const Stage& apply) {
  Image photo(PixelBytes::kPlanar, 4000, 3000, 3), result(PixelBytes::kPlanar, 4000, 3000, 3);
  return MegapixelsPerSecond(12, [&] { CHECK(apply(photo.buffer(), result.buffer()) == 0); });
}

}  // namespace

int main() {
  return RunBenchmark({
      {"colour table",
       [] {
         Image table(PixelBytes::kChunky, 17, 289, 3);
         return Measure(
             [&](auto* photo, auto* result) { return apply_3d_lookup_planar(photo, table.buffer(), result); });
       }},
      {"look",
       [] {
         Image look(PixelBytes::kChunky, 34, 289, 3);
         return Measure([&](auto* photo, auto* result) {
           return apply_two_3d_lookup_planar(photo, look.buffer(), 0.7f, false, result);
         });
       }},
      {"pop",
       [] {
         Image pop(PixelBytes::kPlanar, 4000, 3000, 4);
         return Measure([&](auto* photo, auto* result) { return pop_blender(photo, pop.buffer(), 0.4f, 1, result); });
       }},
      {"vignette",
       [] {
         return Measure([](auto* photo, auto* result) { return vignette_v2_filter(photo, 0.5f, 0.5f, 1, result); });
       }},
      {"RGB to YCbCr", [] { return Measure([](auto* photo, auto* result) { return rgb_to_ycbcr(photo, result); }); }},
  });
}
