#include "base/log_message.h"
#include "editing/filters/local_contrast/pop_blender_util.h"
#include "util/benchmark.h"
#include "util/pipeline.h"

namespace {

// Makes the pop image of a photo with 12 megapixels: noise on a smooth ground, and two faces.
template <class Measure>
double WithPopImage(const Measure& measure) {
  PixelBytes photo, pop;
  CHECK(photo.InitFromDimensions(4000, 3000, 3, 1, 32));
  uint32_t random = 1;
  for (int c = 0; c < 3; ++c) {
    for (int y = 0; y < photo.height(); ++y) {
      for (int x = 0; x < photo.width(); ++x) {
        random = random * 1664525 + 1013904223;
        *ElementAt<uint8_t>(*photo.buffer(), x, y, c) = (x >> (c + 4)) + y / 32 + (random >> 29);
      }
    }
  }
  float edges[] = {0.2f, 0.3f, 0.3f, 0.45f, 0.6f, 0.3f, 0.75f, 0.5f};
  const buffer_t faces = MakeBuffer(edges, {4, 2}, {0, 1});
  return measure([&] { CHECK(ComputePopAndFaceProtectionMask(*photo.buffer(), true, 7, 2.25f, faces, &pop)); });
}

}  // namespace

int main() {
  return RunBenchmark({
      {"pop image", [] { return WithPopImage([](auto make) { return MegapixelsPerSecond(12, make); }); }},
      {"its peak memory besides both images, in MB",
       [] {
         return WithPopImage([](auto make) {
           make();
           return PipelineBytesAtPeak() / 1e6;
         });
       }},
  });
}
