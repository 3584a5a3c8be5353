#pragma once

#include <memory>

#include "editing/filters/edit_list.pb.h"
#include "editing/mobile/auto_enhance_buffer_manager.h"
#include "editing/mobile/color_light_analysis.h"
#include "editing/mobile/editor_assets.h"
#include "editing/mobile/pipeline_params.h"
#include "util/pixel_bytes.h"

namespace lumora_editing_mobile {

// Holds a photo in full size and its pop image, estimates the automatic edit and makes the finished photo. It has no
// lock: whoever owns it keeps writers from readers. Operations that return a bool log why they fail.
class AutoEnhanceProcessor {
 public:
  // Takes a copy of the photo, which has 8 bits and 3 or 4 channels; the fourth is dropped. Forgets all before.
  bool Initialize(const buffer_t& photo);
  void Reset();

  // Whether to turn the photo so that the faces stand upright. Off until it is set, and after each Reset.
  void SetAutoOrientation(bool enable) { auto_orientation_ = enable; }
  bool auto_orientation() const { return auto_orientation_; }

  // Null without a photo, and until ComputePopImage.
  const PixelBytes* input_image() const { return input_image_.get(); }
  const PixelBytes* pop_image() const { return pop_image_.get(); }

  // The faces may refer to a copy of any size.
  bool ComputePopImage(const lumora_editing_filters::EditListFaceData& faces);

  // Proposes an edit from small copies of the photo (auto_enhance.h): light, colour, pop and vignette, unless only the
  // geometry is wanted; then rotation, straightening and crop. After a failure some of these may have been written.
  bool EstimateParams(const ColorLightAnalysis& analysis, const buffer_t& low_res, const buffer_t& ycbcr,
                      const lumora_editing_filters::EditListFaceData& faces, bool geometry_only,
                      PipelineParams* automatic) const;

  // The finished photo, in full size: three planes. Needs the pop image; the looks may be null when none is chosen.
  bool RunPipeline(const ColorLightAnalysis& analysis, const PipelineParams& params, const LookDefinitions* looks,
                   std::unique_ptr<PixelBytes>* result) const;

  // The same in less memory: it uses up the photo. Everything is forgotten then, unless the call failed while the photo
  // was still whole: when it could not begin, or had no memory for a second image.
  bool RunPipelineAndReset(const ColorLightAnalysis& analysis, const PipelineParams& params,
                           const LookDefinitions* looks, std::unique_ptr<PixelBytes>* result);

 private:
  bool CanRun(const ColorLightAnalysis& analysis, const PipelineParams& params, const LookDefinitions* looks) const;
  bool Finish(const ColorLightAnalysis& analysis, const PipelineParams& params, const LookDefinitions* looks,
              AutoEnhanceBufferManager* buffers, std::unique_ptr<PixelBytes>* result) const;

  std::unique_ptr<PixelBytes> input_image_;
  std::unique_ptr<PixelBytes> pop_image_;  // as large as the photo
  bool auto_orientation_ = false;
};

}  // namespace lumora_editing_mobile
