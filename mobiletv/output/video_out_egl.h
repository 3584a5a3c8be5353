#pragma once

#include <memory>

#include "mobiletv/output/egl_helper.h"
#include "mobiletv/output/egl_renderer.h"
#include "mobiletv/output/video_out.h"

// The display of the handset: everything is a texture that is drawn into the OpenGL ES context of the application's
// renderer. Each time, all of it is drawn: first the widgets over the whole window, then the pictures. With version 2.0
// most pictures are uploaded as they are decoded, else they are converted first.
class VideoOutEGL : public VideoOut {
 public:
  ~VideoOutEGL() override;
  int open();  // fails without a renderer

  int create_surface(int width, int height) override;
  void free_surface() override;
  int lock_surface() override;
  int update_surface(OutputWindow& window) override;
  int overlay_frame(OutputWindow& window, const VideoPicture& picture, const Rect_zorv& destination) override;
  int create_overlay(OverlayViewPort& overlay, const ViewPort& view) override;
  void free_overlay(OverlayViewPort& overlay) override;
  int lock_overlay(OverlayViewPort& overlay) override;
  int update_overlay(OutputWindow& window, OverlayViewPort& overlay) override;
  void draw_frame(OutputWindow& window, const VideoPicture& picture, const Rect_zorv& destination,
                  const Rect_zorv& source) override;
  int create_window(OutputWindow& window) override;
  int handle_window_events(OutputWindow& window) override;
  int flip_egl() override { return renderer_->flip_egl(); }
  int clear_screen() override;

 private:
  int draw_all_textures(const OutputWindow& window);
  void draw_overlay(const OutputWindow& window, const OverlayViewPort& overlay);
  void draw_texture(const OutputWindow& window, const Texture& texture, const Rect_zorv& source,
                    const Rect_zorv& destination);

  ObjectPtr<EGLRenderer> renderer_;
  std::unique_ptr<EGLHelper> helper_;  // with version 2.0 only
  Texture widgets_;
  Rect_zorv frame_;  // where the picture of overlay_frame is; empty when the video overlay is newer
};
