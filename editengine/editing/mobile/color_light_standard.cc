/*
 * Turns a YCbCr photo and two slider positions into a 3D colour table, in three steps that build
 * on each other. Analyze counts histograms and condenses them into statistics, PreCompute fits a
 * tone curve to these, and ComputeLut has the filter fill the table from that curve. The class has
 * no fields and its methods are const, so one shared instance serves its callers.
 */
#include <algorithm>

#include "base/log_message.h"
#include "editing/filters/color_correction_3dlut_generator.h"
#include "editing/mobile/almost_equal.h"
#include "editing/mobile/color_light.h"
#include "editing/mobile/color_light_interface.h"

namespace lumora_editing_mobile {

namespace {

class ColorLightStandard : public ColorLightInterface {
 public:
  bool Analyze(const PixelBytes& /*input*/, const buffer_t& /*low_res*/, const buffer_t& ycbcr,
               const std::vector<uint32_t>& /*white_balance_model*/, ColorLightAnalysis* analysis) const override {
    ColorLightHistograms histograms;
    // Returns before *analysis is assigned, so the caller keeps its old statistics when counting
    // fails.
    if (!ComputeColorLightHistograms(ycbcr, &histograms)) return false;
    *analysis = AnalyzeColorLightHistograms(histograms);
    return true;
  }

  bool PreCompute(const PipelineParams& params, const ColorLightAnalysis& analysis,
                  ColorLightLutParams* lut_params) const override {
    return PreComputeStandard(analysis, params.lightStrength, params.colorStrength, lut_params);
  }

  bool ComputeLut(const ColorLightLutParams& lut_params, buffer_t lut) const override {
    // Pipelines take inputs as they take outputs, but only read them.
    const auto view = [](const ColorLightLutParams::Table& table) {
      return MakeBuffer(const_cast<float*>(table.data()), {static_cast<int>(table.size())}, {0});
    };
    // The filter takes its inputs by non-const pointer, so these are named local buffers whose
    // addresses can be passed.
    buffer_t final_lift = view(lut_params.lut_final_lift), final_gain = view(lut_params.lut_final_gain),
             shadows_level = view(lut_params.lut_shadows_level),
             highlights_level = view(lut_params.lut_highlights_level);
    const auto& correction = lut_params.correction;
    const int status =
        color_correction_3dlut_generator(correction.initial_lift, correction.initial_gain, correction.saturation,
                                         &final_lift, &final_gain, &shadows_level, &highlights_level, &lut);
    if (status != 0) {
      LOG(ERROR) << "Morvane filter color_correction_3dlut_generator failed with error code: " << status << ".";
    }
    return status == 0;
  }
};

}  // namespace

std::unique_ptr<ColorLightInterface> CreateColorLightStandard() { return std::make_unique<ColorLightStandard>(); }

const ColorLightInterface* GetColorLightInterface() {
  // Never destroyed: other threads may still use it when the process ends.
  static const ColorLightInterface* const instance = CreateColorLightStandard().release();
  return instance;
}

// Tells whether two sets of parameters agree within a tolerance in both sliders and the advanced
// fields. PreCompute above reads only the two sliders, but a difference in an advanced field
// counts here too.
bool ColorLightParamsEqual(const PipelineParams& a, const PipelineParams& b) {
  return AlmostEqual(a.lightStrength, b.lightStrength) && AlmostEqual(a.colorStrength, b.colorStrength) &&
         std::all_of(std::begin(kAdvancedAdjustmentFields), std::end(kAdvancedAdjustmentFields),
                     [&](const AdvancedAdjustmentField& f) { return AlmostEqual(a.*f.field, b.*f.field); });
}

}  // namespace lumora_editing_mobile
