#include "mobiletv/drawing/dc.h"

#include <gtest/gtest.h>
#include <string.h>

#include <functional>
#include <random>
#include <string>
#include <vector>

namespace {

constexpr uint32_t kGround = 0x203040;

struct Canvas {
  Canvas(int width, int height)
      : pixels(width * height, kGround),
        surface{reinterpret_cast<uint8_t*>(pixels.data()), width, height, {4, 4 * width, PIX_RGB32}} {
    dc.set_surface(surface);
  }
  uint32_t at(int x, int y) const { return pixels[y * surface.width + x]; }

  // One letter for each pixel: the colours' names, a point for the ground.
  std::string picture(const std::vector<std::pair<uint32_t, char>>& names) const {
    std::string text;
    for (int y = 0; y < surface.height; ++y) {
      for (int x = 0; x < surface.width; ++x) {
        char name = at(x, y) == kGround ? '.' : '?';
        for (const auto& [color, letter] : names) {
          if (at(x, y) == color) name = letter;
        }
        text += name;
      }
      text += '\n';
    }
    return text;
  }

  std::vector<uint32_t> pixels;
  Surface surface;
  DC dc;
};

constexpr Rect_zorv kWindow = {110, 90, 200, 160};

// What one random drawing does, with its place inside the window.
std::function<void(DC&, int x, int y)> random_drawing(std::mt19937& random, Surface bitmap) {
  const auto number = [&](int from, int to) { return from + static_cast<int>(random() % (to - from)); };
  const int x = number(-100, 100), y = number(-80, 80), width = number(-5, 200), height = number(-5, 150);
  const uint32_t color = random() & 0xFFFFFF;
  switch (number(0, 5)) {
    case 0: {
      const FillMode mode = number(0, 2) ? FILL_SOLID : FILL_INVERT;
      return [=](DC& dc, int left, int top) {
        dc.fill_rc(Rect_zorv{x, y, x + width, y + height}.moved(left, top), color, mode);
      };
    }
    case 1:
      return [=](DC& dc, int left, int top) { dc.raise_edge(Rect_zorv{x, y, x + width, y + height}.moved(left, top)); };
    case 2: {
      std::u16string text;
      for (int i = number(1, 15); i > 0; --i) text += number(0, 8) ? number(0, 300) : number(0, 2) ? u'&' : u'\t';
      const TextStyle style = {number(0, 2) * 40, number(0, 2) == 1};
      return [=](DC& dc, int left, int top) {
        dc.draw_text(interface_font(), left + x, top + y, text.data(), text.size(), color, style);
      };
    }
    case 3:
      return [=](DC& dc, int left, int top) { dc.draw_bmp(left + x, top + y, bitmap, BITMAP_COPY); };
    default: {
      // Marks are never cut: those that don't fit are drawn only where they should not appear.
      const int mark = number(0, 6), columns = mark == 4 ? 7 : mark == 5 ? 4 : mark & 1 ? 15 : 16;
      const int rows = mark > 3 ? 8 : mark & 1 ? 16 : 15;
      const bool fits = x >= 0 && y >= 0 && x + columns <= kWindow.width() && y + rows <= kWindow.height();
      return [=](DC& dc, int left, int top) {
        if (!fits && left != 0) return;
        if (mark < 4) dc.draw_scroll_mark(left + x, top + y, color, static_cast<ScrollMark>(mark));
        if (mark == 4) dc.draw_check_mark(left + x, top + y, color);
        if (mark == 5) dc.draw_triangle_mark(left + x, top + y, color);
      };
    }
  }
}

TEST(DC, DrawsInItsWindowWhatShowsThereOfTheWholeDrawing) {
  std::mt19937 random(1);
  Canvas bitmap(60, 50), whole(400, 300), cut(400, 300);
  for (uint32_t& pixel : bitmap.pixels) pixel = random() & 0xFFFFFF;
  cut.dc.window = cut.surface.cut(kWindow);
  for (int i = 0; i < 1000; ++i) {
    const auto draw = random_drawing(random, bitmap.surface);
    draw(whole.dc, kWindow.left, kWindow.top);
    draw(cut.dc, 0, 0);
    for (int y = kWindow.top; y < kWindow.bottom; ++y) {
      const int start = 400 * y + kWindow.left;
      ASSERT_EQ(0, memcmp(&whole.pixels[start], &cut.pixels[start], 4 * kWindow.width())) << "drawing " << i;
    }
  }
  cut.dc.fill_rc(cut.dc.window.bounds(), kGround);
  EXPECT_EQ(std::vector<uint32_t>(400 * 300, kGround), cut.pixels) << "pixels outside of the window have changed";
}

TEST(DC, PlacesCharactersTabsAndUnderlines) {
  const Font2& font = interface_font();
  Canvas drawn(300, 40), expected(300, 40);
  const uint32_t colors[] = {1, 0xFF0000, 2, 0xFF00, 3, 0xFF};
  const char16_t text[] = u"\tA&b\tc";
  EXPECT_EQ(144, drawn.dc.draw_text(font, 2, 3, text, 6, 0, {64, true, colors}));
  expected.dc.draw_text(font, 66, 3, u"A", 1, 0xFF0000);
  expected.dc.draw_text(font, 82, 3, u"b", 1, 0xFF00);
  expected.dc.fill_rc({82, 31, 98, 32}, 0xFF00);
  expected.dc.draw_text(font, 130, 3, u"c", 1, 0xFF);
  EXPECT_EQ(expected.pixels, drawn.pixels);

  EXPECT_EQ(64, drawn.dc.draw_text(font, 0, 0, u"A&bc", 4, 0));
  EXPECT_EQ(256, drawn.dc.draw_text(font, 0, 0, u"12345678\t", 9, 0, {128}));
}

TEST(DC, DrawsMarksAndEdges) {
  Canvas marks(31, 16);
  marks.dc.draw_check_mark(0, 0, 1);
  marks.dc.draw_triangle_mark(9, 0, 1);
  marks.dc.draw_scroll_mark(15, 0, 1, MARK_LEFT);
  EXPECT_EQ(
      "......#..#.....................\n"
      ".....##..##....................\n"
      "#...###..###...................\n"
      "##.###...####...........#......\n"
      "#####....###...........###.....\n"
      ".###.....##...........###......\n"
      "..#......#...........###.......\n"
      "....................###........\n"
      ".....................###.......\n"
      "......................###......\n"
      ".......................###.....\n"
      "........................#......\n"
      "...............................\n"
      "...............................\n"
      "...............................\n"
      "...............................\n",
      marks.picture({{1, '#'}}));

  Canvas edge(8, 7);
  edge.dc.raise_edge({1, 1, 7, 6});
  EXPECT_EQ(
      "........\n"
      ".LLLLLD.\n"
      ".LWWWGD.\n"
      ".LW..GD.\n"
      ".LGGG.D.\n"
      ".LDDDDD.\n"
      "........\n",
      edge.picture({{0xD4D0C8, 'L'}, {0xFFFFFF, 'W'}, {0x404040, 'D'}, {0x808080, 'G'}}));
}

TEST(DC, FollowsTheLayoutOfItsSurface) {
  Canvas canvas(4, 1);
  EXPECT_EQ(1u, canvas.dc.darkest_color());
  Surface turned = canvas.surface;
  turned.layout.format = PIX_RGBA;
  canvas.dc.set_surface(turned);
  canvas.dc.fill_rc({1, 0, 9, 1}, 0x112233);
  EXPECT_EQ(0x332211u, canvas.at(3, 0) & 0xFFFFFF);
  EXPECT_EQ(kGround, canvas.at(0, 0));
  EXPECT_EQ(0x010000u, canvas.dc.darkest_color());
}

}  // namespace
