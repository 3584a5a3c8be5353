#pragma once

#include <stdint.h>

#include <memory>
#include <vector>

#include "editing/mobile/color_smart_sliders_util.h"
#include "editing/mobile/pipeline_params.h"
#include "util/pixel_bytes.h"

namespace lumora_editing_mobile {

// The automatic colour and light correction: first the statistics of a photo, then, for each position of the light and
// colour sliders, the colour table that corrects it. Any thread; whoever owns a record keeps writers from readers. Each
// operation returns false when it fails, after logging why.
class ColorLightInterface {
 public:
  virtual ~ColorLightInterface() = default;

  // `ycbcr` is the photo in small. The standard way needs nothing else. When the counting fails, the record stays as it
  // was.
  virtual bool Analyze(const PixelBytes& input, const buffer_t& low_res, const buffer_t& ycbcr,
                       const std::vector<uint32_t>& white_balance_model, ColorLightAnalysis* analysis) const = 0;

  virtual bool PreCompute(const PipelineParams& params, const ColorLightAnalysis& analysis,
                          ColorLightLutParams* lut_params) const = 0;

  // Fills a table of apply_3d_lookup_planar.
  virtual bool ComputeLut(const ColorLightLutParams& lut_params, buffer_t lut) const = 0;
};

// The one of this process. Never null.
const ColorLightInterface* GetColorLightInterface();

std::unique_ptr<ColorLightInterface> CreateColorLightStandard();

// Whether two edits want the same correction.
bool ColorLightParamsEqual(const PipelineParams& a, const PipelineParams& b);

}  // namespace lumora_editing_mobile
