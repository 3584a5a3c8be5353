#pragma once

#include <memory>

#include "editing/mobile/color_light_analysis.h"
#include "editing/mobile/pipeline_params.h"
#include "util/pixel_bytes.h"

// Images that are made from a photo or its statistics. Plain functions for any thread, which return false when they
// fail, after logging why.
namespace lumora_editing_mobile {

// The photo at the size for analysis: at most 800 x 800, three planes.
bool ComputeLowResImage(const buffer_t& photo, PixelBytes* low_res);

bool ComputeYCbCrImage(const buffer_t& low_res, PixelBytes* ycbcr);

// The colour table (see apply_3d_lookup.h) of these slider values. `table` is a chunky image of any size.
bool ComputeColorLightTable(const PipelineParams& params, const ColorLightAnalysis& analysis, PixelBytes* table);

// The same for the renderer: RGBA without gaps, as a new image.
bool GetColorLightLUTs(const PipelineParams& params, const ColorLightAnalysis& analysis,
                       std::unique_ptr<PixelBytes>* lut);

}  // namespace lumora_editing_mobile
