#include "mobiletv/widgets/dialog.h"

#include "mobiletv/widgets/frame.h"
#include "mobiletv/widgets/look.h"

void Dialog2::finish(bool ok) {
  result = ok;
  flags &= ~VIEW_VISIBLE;  // another answer would end the loop around it, too
  --static_cast<Frame&>(root()).modal_depth;
}

int Dialog2::on_key(const WindowEvent& event) {
  if (event.code == EVENT_KEY_DOWN && event.argument == KEY_ENTER) {
    if (enter_action) enter_action();
    return 1;
  }
  if (event.code == EVENT_KEY_DOWN && event.argument == KEY_ESCAPE) {
    on_cancel();
    return 1;
  }
  return View::on_key(event);
}

void Dialog2::on_draw(DC& dc) {
  constexpr int kMargin = 2;
  constexpr uint32_t kTitleColor = 0x0000C0;
  dc.fill_rc(dc.window.bounds(), DIALOG_COLOR);
  dc.fill_rc({0, 0, dc.window.width, interface_font().height() + 2 * kMargin}, kTitleColor);
  draw_text(dc, 10, kMargin, title, WHITE);
  View::on_draw(dc);
}
