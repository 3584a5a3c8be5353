#include "engineering/factorymenu/screen.h"

#include <gtest/gtest.h>

#include <cmath>

#include "engineering/graphics/testing/screen_text.h"
#include "platform/testing/hardware/scripted_handset.h"

namespace factorymenu {
namespace {

using platform::Picture;

class ScreenTest : public testing::Test {
 protected:
  static Picture Shown(const platform::ScriptedHandset& handset) {
    gfx_flip();
    return handset.ShownPicture();
  }

  // How bright a colour looks, from 0 to 1.
  static double Luminance(uint32_t colour) {
    const auto part = [colour](int shift) { return std::pow((colour >> shift & 255) / 255.0, 2.2); };
    return 0.2126 * part(16) + 0.7152 * part(8) + 0.0722 * part(0);
  }

  static double Contrast(uint32_t one, uint32_t other) {
    const auto [darker, lighter] = std::minmax({Luminance(one), Luminance(other)});
    return (lighter + 0.05) / (darker + 0.05);
  }
};

TEST_F(ScreenTest, TextAndButtonsKeepToTheirPlaces) {
  for (const auto& [width, height] : {std::pair(480, 800), {540, 960}, {720, 1280}}) {
    SCOPED_TRACE(width);
    const platform::ScriptedHandset handset({.width = width, .height = height});
    ASSERT_GE(graphics::gfx_init(), 0);
    ui_clear_screen();
    ui_show_title("> sampling items test report, and more");
    ui_draw_buttons("success", "test fail", "fail");
    const Picture before = Shown(handset);
    const int button = graphics::button_width(), top = height - graphics::button_height();
    for (int left : {0, (width - button) / 2, width - button}) {
      for (int y = top; y < height; ++y) {
        ASSERT_EQ(before.At(left, y), before.At(left, top)) << left;
        ASSERT_EQ(before.At(left + button - 1, y), before.At(left, top)) << left;
      }
    }

    ui_clear_rows(2, 100);
    int row = 2;
    while (row <= last_text_row()) row = ui_print(row, kWhite, "%s", std::string(1000, '#').c_str());
    EXPECT_EQ(ui_print(row, kWhite, "no room"), row);
    const Picture after = Shown(handset);
    EXPECT_EQ(graphics::TextAt(after, 0, 35 * last_text_row() + 44), std::string(width / 18, '#'));
    for (int y = 0; y < height; ++y) {
      for (int x = 0; x < width && (y < 80 || y >= top); ++x)
        ASSERT_EQ(after.At(x, y), before.At(x, y)) << x << " " << y;
    }
    graphics::gfx_exit();
  }
}

TEST_F(ScreenTest, ColoursCanBeRead) {
  const platform::ScriptedHandset handset;
  ASSERT_GE(graphics::gfx_init(), 0);
  const auto colour = [&](PaletteColour of) {
    ui_set_color(of);
    gfx_fill(0, 0, 1, 1);
    return Shown(handset).At(0, 0);
  };
  const uint32_t background = colour(kBackground), white = colour(kWhite);
  for (PaletteColour text : {kWhite, kRed, kBlue, kGreen, kYellow}) EXPECT_GT(Contrast(colour(text), background), 4);
  for (PaletteColour button : {kLeftButtonColour, kMiddleButtonColour, kRightButtonColour}) {
    EXPECT_GT(Contrast(colour(button), white), 4);
  }
  graphics::gfx_exit();
}

}  // namespace
}  // namespace factorymenu
