#include "base/log_message.h"
#include "editing/filters/auto_rotate_no_resampling.h"
#include "editing/filters/image_straighten_and_crop_util.h"
#include "util/benchmark.h"
#include "util/pixel_bytes.h"

namespace {

// Slanted stripes: half of the pixels lie at strong edges.
struct Photo : PixelBytes {
  Photo(int width, int height) {
    CHECK(InitFromDimensions(width, height, 3, 1, 32));
    for (int c = 0; c < 3; ++c) {
      for (int y = 0; y < height; ++y) {
        for (int x = 0; x < width; ++x) *ElementAt<uint8_t>(*buffer(), x, y, c) = (20 * x + y) / 320 % 2 * 200;
      }
    }
  }
};

double Turn(float rotation_degrees, float straighten_degrees) {
  const bool is_sideways = lumora_editing_filters::QuarterTurns(rotation_degrees) % 2 == 1;
  Photo photo(4000, 3000), result(is_sideways ? 3000 : 4000, is_sideways ? 4000 : 3000);
  return MegapixelsPerSecond(12, [&] {
    CHECK(lumora_editing_filters::ApplyTransform(photo.buffer(), 4000, 3000, result.width(), result.height(),
                                                 rotation_degrees, straighten_degrees, 0, 0, result.buffer()));
  });
}

double EstimateAngle() {
  Photo photo(800, 600);
  PixelBytes angle;
  CHECK(angle.InitFromDimensions(1, 1, 1, sizeof(float), 32));
  return MegapixelsPerSecond(0.48, [&] { CHECK(auto_rotate_no_resampling(photo.buffer(), angle.buffer()) == 0); });
}

}  // namespace

int main() {
  return RunBenchmark({
      {"crop", [] { return Turn(0, 0); }},
      {"turn by 90 degrees", [] { return Turn(90, 0); }},
      {"turn by 180 degrees", [] { return Turn(180, 0); }},
      {"straighten by 5 degrees", [] { return Turn(0, 5); }},
      {"turn by 90 degrees and straighten by 5", [] { return Turn(90, 5); }},
      {"estimate the straightening angle", EstimateAngle},
  });
}
