#include "mobiletv/shell/player_views.h"

#include <time.h>

#include <algorithm>

#include "mobiletv/demux/demuxer.h"
#include "mobiletv/shell/gui.h"
#include "mobiletv/widgets/look.h"

namespace {

constexpr int kKnobStart = 15, kKnobWidth = 10, kKnobCentre = kKnobStart + kKnobWidth;

String formatted(const tm& time, const char* format) {
  char text[32];
  String result;
  result.append(text, strftime(text, sizeof text, format, &time));
  return result;
}

}  // namespace

// How far the knob can move, in pixels.
int PlayBar::range() const { return std::max(rect.width() - 2 * kKnobCentre, 0); }

void PlayBar::on_draw(DC& dc) {
  constexpr uint32_t kKnobColor = 0x00C000;
  dc.fill_rc(dc.window.bounds(), FACE_COLOR);
  dc.fill_rc({20, 15, rect.width() - 4, 16}, BLACK);
  const int played = player_ ? int64_t{range()} * player_->get_play_scale() / Player::PLAY_SCALE : 0;
  const Rect_zorv knob = {kKnobStart + played, 5, kKnobStart + played + kKnobWidth, 25};
  dc.fill_rc(knob, kKnobColor);
  dc.raise_edge(knob);
}

void PlayBar::on_mouse(const WindowEvent& event) {
  constexpr int kMargin = 20;
  if (event.code != EVENT_PRESS || event.view_x < kMargin || event.view_x >= rect.width() - kMargin) return;
  const PlayerAtWork at_work;
  if (player_) player_->seek_play_scale(muldiv_round(event.view_x - kKnobCentre, Player::PLAY_SCALE, range()));
  redraw();
}

StringList guide_lines(const Vector<EPGEvent>& events) {
  StringList lines;
  String last_day;
  for (const EPGEvent& event : events) {
    const time_t start = event.start;
    tm local;
    localtime_r(&start, &local);
    const String day = formatted(local, "%m-%d-%Y");
    if (!(day == last_day)) lines.append(day);
    last_day = day;
    lines.append(formatted(local, "%H:%M:%S  ") + event.name);
  }
  return lines;
}

void EPGView::on_draw(DC& dc) {
  dc.fill_rc(dc.window.bounds(), BLACK);
  const Vector<EPGEvent>* const events = player_ ? player_->current_guide() : nullptr;
  if (!events) return;
  const StringList lines = guide_lines(*events);
  const Font2& font = interface_font();
  Axis &columns = axes[HORIZONTAL], &rows = axes[VERTICAL];
  columns.unit = font.char_width();
  columns.total = 0;
  for (const String& line : lines) columns.total = std::max(columns.total, line.length());
  rows.unit = font.height();
  rows.total = lines.count();
  draw_scroll_bar(dc);
  int y = 0;
  for (int i = rows.position; i < lines.count() && y < dc.window.height; ++i, y += rows.unit) {
    draw_text(dc, -columns.position * columns.unit, y, lines[i], WHITE);
  }
}

void EPGView::on_mouse(const WindowEvent& event) {
  if (on_scroll_bar(event) || event.code != EVENT_SCROLL) return;
  move(VERTICAL, int64_t{3} * event.argument);
  redraw();
}

void BmlView::on_draw(DC& dc) { dc.fill_rc(dc.window.bounds(), WHITE); }
