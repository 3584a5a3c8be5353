#pragma once

#include <GLES2/gl2.h>

#include <atomic>
#include <memory>
#include <optional>

#include "editing/mobile/edit_processor.h"
#include "editing/mobile/gl_program.h"
#include "editing/mobile/renderer_view.h"
#include "util/pixel_bytes.h"

namespace lumora_editing_mobile {

// The preview: draws the edited photo on the surface of the Java editor with OpenGL ES 2.0, and over it, while the crop
// is not applied, the crop frame. One serves the process. It belongs to the session that set the photo last; what
// others do, on any thread, changes nothing in it. It makes no GL context and deletes none; the one of the surface must
// be current on the calling thread, always the same one.
//
//   SetRendererSettings, BuildPrograms   for each new surface
//   SurfaceChanged                       for each size of it
//   SetTexture                           for each photo, and again for each new surface
//   SetRendererPipelineParams            for each change of the edit
//   DrawFrame
//
// Operations that return a bool log why they fail. What they did before that stays.
class GpuRenderer {
 public:
  // For the questions of renderer_view.h.
  const RendererState& state() const { return state_; }

  void SetRendererSettings(const RendererSettings& settings) { state_.settings = settings; }
  // While the session can't answer yet, the photo's colour table is left for later.
  void SetProcessorInitialized(bool initialized) { state_.processorInitialized = initialized; }
  void SetForcedAspectRatio(float aspect_ratio) { state_.forcedAspectRatio = aspect_ratio; }

  // Begins with a new surface, which has no textures yet.
  bool BuildPrograms();
  int GetMaxTextureSize() const;
  bool SurfaceChanged(const EditProcessor& processor, int width, int height);

  // Shows a photo with its session's edit. Pixels are RGBA, from the top and without gaps, and are copied.
  bool SetTexture(const EditProcessor& processor, const void* pixels, int width, int height);
  bool SetBanner(const void* pixels, int width, int height);
  // The looks and the sprite, from where they wait (pending_images.h).
  bool SetLookupTableTexture();
  // True also when the session has no pop image.
  bool LoadPopImageTexture(const EditProcessor& processor);

  bool SetRendererPipelineParams(const EditProcessor& processor, const PipelineParams& params);

  // Clears the surface in any case. Fails until there are a photo, its colour table and, if the edit needs it, its pop
  // image.
  bool DrawFrame();

  // The surface as an RGBA image.
  bool GetScreenShot(std::unique_ptr<PixelBytes>* image) const;

 private:
  struct Textures {
    GLuint photo = 0;
    GLuint banner = 0;
    GLuint looks = 0;
    GLuint pop = 0;
    GLuint color_light = 0;
    GLuint easter_egg = 0;
  };
  struct VertexBuffers {
    GLuint photo = 0;
    GLuint crop_frame = 0;
    GLuint easter_egg = 0;
  };

  bool UploadTexture(const void* pixels, int width, int height, GLuint* texture, GLenum unit) const;
  bool FollowSession(const EditProcessor& processor);
  bool UpdateShaderTransforms(const EditProcessor& processor);
  bool UpdateColorLightTable(const EditProcessor& processor);
  void DrawPhoto() const;
  void DrawCropFrame() const;
  void DrawEasterEgg() const;

  RendererState state_;
  PipelineParams params_;
  PhotoTransforms photo_transforms_;
  CropFrameTransforms crop_frame_transforms_;

  GlProgram photo_program_, crop_frame_program_, easter_egg_program_;
  VertexBuffers vertex_buffers_;
  Textures textures_;
  std::atomic<int> session_number_ = 0;  // whose photo is shown
  int photo_number_ = -1;                // for which the edit, the pop image and the colour table were made
  std::optional<PipelineParams> color_light_params_;  // for which the colour table was made
  int looks_count_ = 0;
};

}  // namespace lumora_editing_mobile
