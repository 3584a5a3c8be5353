#include "mobiletv/output/video_out.h"

#include <iterator>

#include "mobiletv/base/debug_log.h"
#include "mobiletv/output/video_out_egl.h"

int VideoOut::create_surface(int width, int height) {
  constexpr int kBytes = 4;
  if (width < 1 || height < 1) return -1;
  pixels_ = std::make_unique<uint8_t[]>(uint64_t{kBytes} * width * height);
  surface = {pixels_.get(), width, height, {kBytes, kBytes * width, PIX_RGBA}};
  return 0;
}

void VideoOut::free_surface() {
  surface = {};
  pixels_.reset();
}

int VideoOut::create_overlay(OverlayViewPort& overlay, const ViewPort& view) {
  if (!surface.pixels && create_surface(screen_width, screen_height) != 0) return -1;
  static_cast<ViewPort&>(overlay) = view;
  alignment_shift = 8 >> surface.layout.step;
  return 0;
}

void VideoOut::free_overlay(OverlayViewPort& overlay) { static_cast<ViewPort&>(overlay) = {}; }

int VideoOut::lock_overlay(OverlayViewPort& overlay) {
  if (intersect(overlay.destination, surface.bounds()) != overlay.destination || lock_surface() != 0) return -1;
  locked_overlay = surface.cut(overlay.destination);
  return 0;
}

int VideoOut::update_overlay(OutputWindow& window, OverlayViewPort&) { return update_surface(window); }

int VideoOut::set_window_pos(OutputWindow& window, int x, int y, int width, int height) {
  window.x = x;
  window.y = y;
  window.width = width;
  window.height = height;
  return 0;
}

int VideoOut::handle_window_events(OutputWindow& window) {
  // This output may be gone after any event: nothing here is used any more.
  for (WindowEvent event; ui_events.take(&event);) window.on_event(event);
  return 0;
}

ObjectPtr<VideoOut> build_video_out() {
  static constexpr ObjBuilder<VideoOut> all_fbs[] = {
      row<VideoOutEGL, &VideoOutEGL::open>("VideoOutEGL"),
      row<VideoOut, &VideoOut::open>("VideoOut"),
  };
  ObjectPtr<VideoOut> output = object_new(all_fbs, std::size(all_fbs));
  output->window = {0, 0, output->screen_width, output->screen_height};
  debug_log << "screen_width = " << output->screen_width << "\r\n";
  debug_log << "screen_height = " << output->screen_height << "\r\n";
  return output;
}
