#include <string.h>

#include "base/log_message.h"
#include "util/benchmark.h"
#include "util/copy_image.h"
#include "util/pixel_bytes.h"
#include "util/resize_image.h"

namespace {

constexpr int kWidth = 4000, kHeight = 3000;

// An image with written pixels: memory that was never touched is quicker to read.
struct Photo : PixelBytes {
  Photo(Layout layout, int width, int height, int channels) : PixelBytes(layout) {
    CHECK(InitFromDimensions(width, height, channels, 1, 32));
    memset(buffer()->host, 100, size_t{3} * width * height);
  }
};

double Copy(PixelBytes::Layout from, int from_channels, PixelBytes::Layout to, int to_channels) {
  Photo source(from, kWidth, kHeight, from_channels), copy(to, kWidth, kHeight, to_channels);
  return MegapixelsPerSecond(12, [&] { CHECK(CopyUint8Buffer(*source.buffer(), *copy.buffer())); });
}

double Resize(PixelBytes::Layout layout, int src_width, int src_height, int dst_width, int dst_height) {
  Photo source(layout, src_width, src_height, 3), result(layout, dst_width, dst_height, 3);
  return MegapixelsPerSecond(12, [&] {
    CHECK(resize_image_bilinear(source.buffer(), src_width, src_height, 3, dst_width, dst_height, 3, result.buffer()) ==
          0);
  });
}

}  // namespace

int main() {
  constexpr auto kChunky = PixelBytes::kChunky, kPlanar = PixelBytes::kPlanar;
  return RunBenchmark({
      {"copy, planar RGB", [] { return Copy(kPlanar, 3, kPlanar, 3); }},
      {"copy, chunky RGBA", [] { return Copy(kChunky, 4, kChunky, 4); }},
      {"copy, chunky RGBA to planar RGB", [] { return Copy(kChunky, 4, kPlanar, 3); }},
      {"copy, planar RGB to chunky RGBA", [] { return Copy(kPlanar, 3, kChunky, 4); }},
      {"resize, planar RGB, 2000 x 1500 to 4000 x 3000", [] { return Resize(kPlanar, 2000, 1500, kWidth, kHeight); }},
      {"resize, planar RGB, 4000 x 3000 to 3999 x 2999", [] { return Resize(kPlanar, kWidth, kHeight, 3999, 2999); }},
      {"resize, chunky RGB, 4000 x 3000 to 3999 x 2999", [] { return Resize(kChunky, kWidth, kHeight, 3999, 2999); }},
      {"resize, planar RGB, 4000 x 3000 to 800 x 600", [] { return Resize(kPlanar, kWidth, kHeight, 800, 600); }},
  });
}
