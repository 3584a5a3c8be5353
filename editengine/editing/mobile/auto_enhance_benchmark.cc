#include <math.h>

#include "base/log_message.h"
#include "editing/mobile/edit_processor.h"
#include "util/benchmark.h"

namespace lumora_editing_mobile {
namespace {

constexpr int kWidth = 4000, kHeight = 3000;
constexpr double kMegapixels = 12;

// Stripes with some noise, as a Java bitmap holds them.
struct Photo : PixelBytes {
  Photo() : PixelBytes(kChunky) {
    CHECK(InitFromDimensions(kWidth, kHeight, 4, 1, 1));
    uint32_t random = 1;
    for (int i = 0; i < 4 * kWidth * kHeight; ++i) {
      random = random * 1664525 + 1013904223;
      buffer()->host[i] = i / 600 % 100 + 40 * (i % 4) + (random >> 28);
    }
  }
};

double Open() {
  const Photo photo;
  EditProcessor processor;
  return MegapixelsPerSecond(kMegapixels, [&] { CHECK(processor.Initialize(*photo.buffer())); });
}

double OpenAndEstimate() {
  const Photo photo;
  EditProcessor processor;
  return MegapixelsPerSecond(kMegapixels,
                             [&] { CHECK(processor.Initialize(*photo.buffer()) && processor.ComputeEditingData()); });
}

// The finished photo.
double Result(const PipelineParams& edit) {
  auto looks = std::make_unique<LookDefinitions>(2);
  for (LookDefinition& look : *looks) {
    look.lut = std::make_unique<PixelBytes>(PixelBytes::kChunky);
    CHECK(look.lut->InitFromDimensions(34, 289, 3, 1, 32));
    std::fill_n(look.lut->buffer()->host, look.lut->buffer()->stride[1] * 289, 100);
  }
  CHECK(SetLookLUTs(&looks));
  EditProcessor processor;
  CHECK(processor.Initialize(*Photo().buffer()) && processor.ComputeEditingData());
  processor.SetPipelineParams(edit);
  return MegapixelsPerSecond(kMegapixels, [&] {
    std::unique_ptr<PixelBytes> result;
    CHECK(processor.RunPipeline(&result));
  });
}

int Run() {
  PipelineParams light, pop, geometry, look, vignette, all;
  all.lightStrength = light.lightStrength = 0.5f;
  all.popStrength = pop.popStrength = 0.5f;
  all.rotateAngle = geometry.rotateAngle = M_PI_2;
  all.straightenAngle = geometry.straightenAngle = 0.05f;
  all.look = look.look = 1;
  all.vignetteStrength = vignette.vignetteStrength = -0.5f;
  return RunBenchmark({
      {"open", Open},
      {"open and estimate", OpenAndEstimate},
      {"result without edits", [] { return Result({}); }},
      {"result with colour and light", [&] { return Result(light); }},
      {"result with pop", [&] { return Result(pop); }},
      {"result turned and straightened", [&] { return Result(geometry); }},
      {"result with a look", [&] { return Result(look); }},
      {"result with a vignette", [&] { return Result(vignette); }},
      {"result with all five", [&] { return Result(all); }},
  });
}

}  // namespace
}  // namespace lumora_editing_mobile

int main() { return lumora_editing_mobile::Run(); }
