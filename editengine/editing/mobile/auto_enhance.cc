#include "editing/mobile/auto_enhance.h"

#include "editing/filters/rgb_to_ycbcr.h"
#include "editing/mobile/color_light_interface.h"
#include "editing/mobile/fail.h"
#include "editing/mobile/image_util.h"

namespace lumora_editing_mobile {
namespace {

constexpr int kLowResSide = 800;

}  // namespace

bool ComputeLowResImage(const buffer_t& photo, PixelBytes* low_res) {
  if (!photo.host) return Fail("Input image not initialized.");
  int width, height;
  return ComputeThumbnailSize(photo.extent[0], photo.extent[1], kLowResSide, kLowResSide, &width, &height) &&
         low_res->InitFromDimensions(width, height, 3, 1, 32) && ResizeBilinear(photo, low_res->buffer());
}

bool ComputeYCbCrImage(const buffer_t& low_res, PixelBytes* ycbcr) {
  if (!low_res.host) return Fail("ComputeYCbCrImage invalid low res image");
  if (!ycbcr->InitFromDimensions(low_res.extent[0], low_res.extent[1], 3, 1, 32)) {
    return Fail("ComputeYCbCrImage InitFromPixelBytes failed");
  }
  buffer_t input = low_res;
  if (rgb_to_ycbcr(&input, ycbcr->buffer()) != 0) return Fail("ComputeYCbCrImage rgb_to_ycbcr failed");
  return true;
}

bool ComputeColorLightTable(const PipelineParams& params, const ColorLightAnalysis& analysis, PixelBytes* table) {
  const ColorLightInterface& color_light = *GetColorLightInterface();
  ColorLightLutParams lut_params;
  if (!color_light.PreCompute(params, analysis, &lut_params)) return false;
  if (!table->InitFromDimensions(17, 17 * 17, 3, 1, 32)) return Fail("GetColorLightLUTs : InitFromDimensions failed");
  return color_light.ComputeLut(lut_params, *table->buffer());
}

bool GetColorLightLUTs(const PipelineParams& params, const ColorLightAnalysis& analysis,
                       std::unique_ptr<PixelBytes>* lut) {
  PixelBytes table(PixelBytes::kChunky);
  if (!ComputeColorLightTable(params, analysis, &table)) return false;
  auto packed = std::make_unique<PixelBytes>(PixelBytes::kChunky);
  if (!PackedChunkyRGBAPixelBytesFromPixelBytes(*table.buffer(), packed.get())) {
    return Fail("PackedChunkyRGBAPixelBytesFromPixelBytes failed");
  }
  *lut = std::move(packed);
  return true;
}

}  // namespace lumora_editing_mobile
