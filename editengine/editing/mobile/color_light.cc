#include "editing/mobile/color_light.h"

#include "base/log_message.h"
#include "editing/filters/color_histograms.h"
#include "editing/mobile/fail.h"
#include "util/pixel_bytes.h"

namespace lumora_editing_mobile {

namespace {

bool Succeeded(int status, const char* filter) {
  if (status != 0) LOG(ERROR) << "Morvane filter " << filter << " failed with code " << status << ".";
  return status == 0;
}

}  // namespace

bool ComputeColorLightHistograms(const buffer_t& ycbcr, ColorLightHistograms* histograms) {
  buffer_t image = ycbcr;
  if (!image.host) return Fail("Invalid ycbcr image.");
  const int width = image.extent[0], height = image.extent[1];
  ColorLightHistograms result;
  PixelBytes saturation;
  if (!Succeeded(image_histogram(&image, width, height, result.luma_chroma.buffer()), "image_histogram")) return false;
  if (!saturation.InitFromDimensions(width, height, 1, 1, 32)) return Fail("Failed to initialize PixelBytes.");
  const auto count = [&](HistogramBuffer* histogram) {
    return Succeeded(single_channel_image_histogram(saturation.buffer(), width, height, histogram->buffer()),
                     "single_channel_image_histogram");
  };
  if (!Succeeded(saturation_from_ycbcr(&image, saturation.buffer()), "saturation_from_ycbcr") ||
      !count(&result.saturation) ||
      !Succeeded(shadows_saturation_from_ycbcr(&image, saturation.buffer()), "shadows_saturation_from_ycbcr") ||
      !count(&result.shadow_saturation)) {
    return false;
  }
  *histograms = std::move(result);
  return true;
}

}  // namespace lumora_editing_mobile
