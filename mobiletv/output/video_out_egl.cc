#include "mobiletv/output/video_out_egl.h"

#include <GLES2/gl2.h>

#include <utility>

#include "mobiletv/kernels/code_blit.h"
#include "mobiletv/output/draw_texture.h"

ObjectPtr<EGLRenderer> (*build_renderer)() = nullptr;

int VideoOutEGL::open() {
  if (build_renderer) renderer_ = build_renderer();
  if (!renderer_) return -1;
  if (renderer_->is_es2()) {
    helper_ = std::make_unique<EGLHelper>();
    if (helper_->build_programs() != 0) return -1;
  }
  screen_width = renderer_->width();
  screen_height = renderer_->height();
  return 0;
}

// Textures must go before the renderer closes their context.
VideoOutEGL::~VideoOutEGL() {
  video_overlay.texture.free();
  second_overlay.texture.free();
}

int VideoOutEGL::create_surface(int width, int height) { return widgets_.create(width, height); }

void VideoOutEGL::free_surface() {
  widgets_.free();
  surface = {};
}

int VideoOutEGL::lock_surface() {
  surface = widgets_.surface();
  return surface.pixels ? 0 : -1;
}

int VideoOutEGL::update_surface(OutputWindow& window) {
  if (widgets_.name() != 0) widgets_.upload();
  return draw_all_textures(window);
}

int VideoOutEGL::overlay_frame(OutputWindow& window, const VideoPicture& picture, const Rect_zorv& destination) {
  if (!helper_ || helper_->update_frame(picture) != 0) return -1;
  free_overlay(video_overlay);
  frame_ = destination;
  return draw_all_textures(window);
}

int VideoOutEGL::create_overlay(OverlayViewPort& overlay, const ViewPort& view) {
  free_overlay(overlay);
  // Nobody sees more of a larger picture than the screen has pixels.
  const int limit = Texture::largest_side();
  const int width = std::min({view.width, screen_width, limit}), height = std::min({view.height, screen_height, limit});
  if (overlay.texture.create(width, height) != 0) return -1;
  static_cast<ViewPort&>(overlay) = view;
  return 0;
}

void VideoOutEGL::free_overlay(OverlayViewPort& overlay) {
  VideoOut::free_overlay(overlay);
  overlay.texture.free();
  if (&overlay == &video_overlay) frame_ = {};
}

int VideoOutEGL::lock_overlay(OverlayViewPort& overlay) {
  locked_overlay = overlay.texture.surface();
  return locked_overlay.pixels ? 0 : -1;
}

int VideoOutEGL::update_overlay(OutputWindow& window, OverlayViewPort& overlay) {
  if (overlay.texture.name() == 0) return -1;
  overlay.texture.upload();
  return draw_all_textures(window);
}

void VideoOutEGL::draw_frame(OutputWindow& window, const VideoPicture& picture, const Rect_zorv& destination,
                             const Rect_zorv& source) {
  ViewPort view = {picture.width, picture.height, picture.format, destination, source};
  if (picture.orientation & BLIT_TRANSPOSE) std::swap(view.width, view.height);
  if (video_overlay != view && create_overlay(video_overlay, view) != 0) return;
  blit_picture(picture, video_overlay.texture.surface());
  video_overlay.texture.upload();
  draw_overlay(window, video_overlay);
}

int VideoOutEGL::create_window(OutputWindow& window) {
  window.created = true;
  return 0;
}

// Java may learn the surface's size after the renderer was built.
int VideoOutEGL::handle_window_events(OutputWindow& window) {
  window.width = screen_width = renderer_->width();
  window.height = screen_height = renderer_->height();
  return VideoOut::handle_window_events(window);
}

int VideoOutEGL::clear_screen() {
  glClearColor(0, 0, 0, 0);
  glClear(GL_COLOR_BUFFER_BIT);
  return flip_egl();
}

int VideoOutEGL::draw_all_textures(const OutputWindow& window) {
  const Rect_zorv all = {0, 0, window.width, window.height};
  if (widgets_.name() != 0 && !all.empty()) {
    draw_texture(window, widgets_, all, all);
  } else {
    glClearColor(0, 0, 0, 0);
    glClear(GL_COLOR_BUFFER_BIT);
  }
  if (!window.video_suppressed) {
    if (!frame_.empty()) helper_->draw_frame(window, frame_);
    draw_overlay(window, video_overlay);
    draw_overlay(window, second_overlay);
  }
  return flip_egl();
}

void VideoOutEGL::draw_overlay(const OutputWindow& window, const OverlayViewPort& overlay) {
  if (overlay.destination.empty() || overlay.texture.name() == 0) return;
  // The texture holds the whole picture, but not always in its own size.
  const Surface& surface = overlay.texture.surface();
  const auto scale = [](int place, int to, int from) { return static_cast<int>(int64_t{place} * to / from); };
  const Rect_zorv& source = overlay.source;
  const Rect_zorv part = {
      scale(source.left, surface.width, overlay.width), scale(source.top, surface.height, overlay.height),
      scale(source.right, surface.width, overlay.width), scale(source.bottom, surface.height, overlay.height)};
  draw_texture(window, overlay.texture, part, overlay.destination);
}

void VideoOutEGL::draw_texture(const OutputWindow& window, const Texture& texture, const Rect_zorv& source,
                               const Rect_zorv& destination) {
  if (helper_) {
    helper_->draw_texture(window, texture, source, destination);
  } else {
    draw_texture_es1(window, texture, source, destination);
  }
}
