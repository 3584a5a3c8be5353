#include "editing/mobile/renderer_view.h"

#include <gtest/gtest.h>
#include <math.h>

#include <random>

namespace lumora_editing_mobile {
namespace {

RendererState State(int surface_width, int surface_height) {
  RendererState state;
  state.settings.marginOverride = -1;
  state.surfaceWidth = surface_width;
  state.surfaceHeight = surface_height;
  state.imageWidth = 4000;
  state.imageHeight = 3000;
  return state;
}

TEST(RendererViewTest, PhotoIsAsLargeAsTheMarginsAllow) {
  const struct {
    int override;
    float margin_left;
    float rotate_angle;
    CropRect crop;
    float zoom;
    ScreenRect rect;
  } cases[] = {
      {-1, 0, 0, {}, 1, {0, 125, 1000, 750}},
      {-1, 0, M_PI_2, {}, 1, {125, 0, 750, 1000}},
      {-1, 100, 0, {}, 1, {100, 162.5, 900, 675}},
      {0, 100, 0, {}, 1, {0, 125, 1000, 750}},
      {-1, 0, 0, {0, 0, 0.5f, 1}, 1, {1000 / 6.0f, 0, 2000 / 3.0f, 1000}},
      {-1, 0, 0, {}, 2, {-500, -250, 2000, 1500}},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(&c - cases);
    RendererState state = State(1000, 1000);
    state.settings.marginOverride = c.override;
    PipelineParams params;
    params.marginLeft = c.margin_left;
    params.rotateAngle = c.rotate_angle;
    params.SetCrop(c.crop);
    params.zoomScale = c.zoom;
    ScreenRect rect;
    ASSERT_TRUE(GetImageScreenRect(state, params, &rect));
    EXPECT_FLOAT_EQ(rect.x, c.rect.x);
    EXPECT_FLOAT_EQ(rect.y, c.rect.y);
    EXPECT_FLOAT_EQ(rect.width, c.rect.width);
    EXPECT_FLOAT_EQ(rect.height, c.rect.height);
  }
  ScreenRect rect;
  EXPECT_FALSE(GetImageScreenRect(RendererState(), {}, &rect));
}

// However the view was before.
TEST(RendererViewTest, ZoomAndMovesFillTheAvailableArea) {
  std::mt19937 random;
  const auto between = [&](float low, float high) { return std::uniform_real_distribution<float>(low, high)(random); };
  constexpr float kTolerance = 0.1;  // pixels
  for (int i = 0; i < 1000; ++i) {
    SCOPED_TRACE(i);
    const RendererState state = State(between(300, 1500), between(300, 1500));
    PipelineParams params;
    params.applyCrop = i % 2;
    params.SetCrop({between(0, 0.4f), between(0, 0.4f), between(0.6f, 1), between(0.6f, 1)});
    params.rotateAngle = i % 4 * M_PI_2;
    params.marginTop = between(0, 100);
    params.marginRight = between(0, 100);
    params.zoomScale = i % 5 == 0 ? 1 : between(0.3f, 4);
    params.zoomCenterX = between(0, 1);
    params.zoomCenterY = between(0, 1);
    const float right = state.surfaceWidth - params.marginRight, bottom = state.surfaceHeight;

    PipelineParams moved = params;
    Point2f center;
    ScreenRect rect;
    ASSERT_TRUE(ZoomCenterForMove(state, moved, &center));
    moved.zoomCenterX = center.x;
    moved.zoomCenterY = center.y;
    ASSERT_TRUE(GetImageScreenRect(state, moved, &rect));
    if (params.zoomScale != 1) {
      const auto fills = [](float start, float end, float area_start, float area_end) {
        const bool is_inside = start > area_start - kTolerance && end < area_end + kTolerance;
        const bool covers = start < area_start + kTolerance && end > area_end - kTolerance;
        return is_inside || covers;
      };
      EXPECT_TRUE(fills(rect.x, rect.x + rect.width, 0, right));
      EXPECT_TRUE(fills(rect.y, rect.y + rect.height, params.marginTop, bottom));
    }

    params.applyCrop = false;
    const CropRect part = {between(0, 0.4f), between(0, 0.4f), between(0.6f, 1), between(0.6f, 1)};
    ASSERT_TRUE(ZoomToFitRect(state, part, &params));
    ASSERT_TRUE(GetImageScreenRect(state, params, &rect));
    const float width = rect.width * (part.right - part.left), height = rect.height * (part.bottom - part.top);
    const float free_width = right - width, free_height = bottom - params.marginTop - height;
    EXPECT_NEAR(std::min(free_width, free_height), 0, 2);  // a zoom of almost 1 becomes 1
    EXPECT_NEAR(rect.x + rect.width * part.left, free_width / 2, kTolerance);
    EXPECT_NEAR(rect.y + rect.height * part.top, params.marginTop + free_height / 2, kTolerance);
  }
}

}  // namespace
}  // namespace lumora_editing_mobile
