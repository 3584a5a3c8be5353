#include "editing/mobile/crop_gestures.h"

#include <gtest/gtest.h>

#include <cmath>
#include <random>

#include "editing/mobile/renderer_view.h"
#include "platform/log_lines.h"

namespace lumora_editing_mobile {
namespace {

// A crop of a photo, checked with the map by which the full-size picture is made, from the picture back to the photo.
struct Edit {
  int width, height, turns;
  float angle;
  CropRect crop;

  float rotate_angle() const { return turns * 1.57079637f; }
  double frame_width() const { return turns % 2 ? height : width; }
  double frame_height() const { return turns % 2 ? width : height; }
  // In pixels of the photo.
  double crop_width() const { return (crop.right - crop.left) * frame_width() / zoom(); }
  double crop_height() const { return (crop.bottom - crop.top) * frame_height() / zoom(); }

  // How far the crop reaches beyond the photo, in fractions of the frame's width.
  double Outside() const {
    return std::max({Outside(crop.left, crop.top), Outside(crop.right, crop.top), Outside(crop.left, crop.bottom),
                     Outside(crop.right, crop.bottom)});
  }

 private:
  double zoom() const {
    const double ratio = std::max(frame_width() / frame_height(), frame_height() / frame_width());
    return std::cos(angle) + std::sin(std::fabs(angle)) * ratio;
  }
  double Outside(double x, double y) const {
    const double u = (x - 0.5) * frame_width() / zoom(), v = (y - 0.5) * frame_height() / zoom();
    const double turn = turns * 1.5707963267948966 + angle;
    const double photo_x = std::cos(turn) * u + std::sin(turn) * v, photo_y = std::cos(turn) * v - std::sin(turn) * u;
    return std::max(std::fabs(photo_x) - width * 0.5, std::fabs(photo_y) - height * 0.5) / frame_width();
  }
};

std::ostream& operator<<(std::ostream& out, const Edit& e) {
  return out << e.width << " x " << e.height << ", " << e.turns << " turns, angle " << e.angle << ", crop "
             << e.crop.left << ' ' << e.crop.top << ' ' << e.crop.right << ' ' << e.crop.bottom;
}

class CropGesturesTest : public testing::Test {
 protected:
  float Random(float min, float max) { return std::uniform_real_distribution<float>(min, max)(random_); }
  int RandomInt(int min, int max) { return std::uniform_int_distribution<int>(min, max)(random_); }

  CropRect DragSomething(const Edit& edit) {
    constexpr int kDragged[] = {kTopLeft, kTopRight,  kBottomRight, kBottomLeft,
                                kTopEdge, kRightEdge, kBottomEdge,  kLeftEdge};
    const int dragged = kDragged[RandomInt(0, 7)];
    CropRect proposed = edit.crop;
    const bool is_upright = dragged == kLeftEdge || dragged == kRightEdge,
               is_level = dragged == kTopEdge || dragged == kBottomEdge;
    if (!is_level) (dragged & kLeftEdge ? proposed.left : proposed.right) += Random(-0.3f, 0.3f);
    if (!is_upright) (dragged & kTopEdge ? proposed.top : proposed.bottom) += Random(-0.3f, 0.3f);
    return MagicMove(edit.rotate_angle(), edit.angle, edit.width, edit.height, 1, 1, dragged, 0, RandomInt(0, 1),
                     edit.crop, proposed);
  }

  CropRect MoveAll(const Edit& edit) {
    const CropRect& crop = edit.crop;
    const float x = Random(-0.3f, 0.3f), y = Random(-0.3f, 0.3f);
    return MagicMove(edit.rotate_angle(), edit.angle, edit.width, edit.height, 1, 1, kWholeCrop, 0, true, crop,
                     {crop.left + x, crop.top + y, crop.right + x, crop.bottom + y});
  }

  CropRect Pinch(const Edit& edit) {
    const CropRect& crop = edit.crop;
    const float growth = Random(-0.5f, 0.5f), x = growth * (crop.right - crop.left),
                y = growth * (crop.bottom - crop.top);
    const float dx = Random(-0.1f, 0.1f), dy = Random(-0.1f, 0.1f);
    return MagicPinch(edit.rotate_angle(), edit.angle, edit.width, edit.height, 1, crop,
                      {crop.left - x + dx, crop.top - y + dy, crop.right + x + dx, crop.bottom + y + dy});
  }

  std::mt19937 random_{1};
};

TEST_F(CropGesturesTest, CropStaysInsideThePhotoAndLargeEnough) {
  int changed = 0;
  Edit edit{};
  for (int i = 0; i < 20000; ++i) {
    if (i % 10 == 0) edit = {RandomInt(100, 4000), RandomInt(100, 4000), RandomInt(0, 3), 0, {}};
    const Edit before = edit;
    const int gesture = RandomInt(0, 3);
    if (gesture == 0) {
      edit.angle = Random(-0.78f, 0.78f);
      edit.crop = MagicStraighten(edit.rotate_angle(), before.angle, edit.angle, edit.width, edit.height, 0, edit.crop);
    } else {
      edit.crop = gesture == 1 ? DragSomething(edit) : gesture == 2 ? MoveAll(edit) : Pinch(edit);
    }
    changed += edit.crop != before.crop;
    SCOPED_TRACE(testing::Message() << before << "\ngesture " << gesture << ": " << edit);
    ASSERT_LT(edit.Outside(), 0.002);
    ASSERT_GT(edit.crop_width(), 31.9);
    ASSERT_GT(edit.crop_height(), 31.9);

    // From here the user may also choose an aspect ratio.
    const float aspect = Random(1, 3);
    Edit changed = edit;
    changed.crop = ChangeToDesiredCropRect(static_cast<float>(edit.width) / edit.height, edit.rotate_angle(),
                                           edit.angle, false, aspect, edit.crop);
    SCOPED_TRACE(testing::Message() << "ratio " << aspect << ": " << changed);
    ASSERT_LT(changed.Outside(), 0.002);
    const double ratio = changed.crop_width() / changed.crop_height();
    ASSERT_NEAR(std::max(ratio, 1 / ratio), aspect, 0.01);
  }
  EXPECT_GT(changed, 15000);
}

void ExpectNear(const CropRect& crop, const CropRect& expected) {
  for (const auto edge : {&CropRect::left, &CropRect::top, &CropRect::right, &CropRect::bottom}) {
    EXPECT_NEAR(crop.*edge, expected.*edge, 1e-5);
  }
}

TEST_F(CropGesturesTest, DragsEndWhereTheUserExpects) {
  const CropRect wide{0.1f, 0.1f, 0.9f, 0.5f}, square{0.1f, 0.1f, 0.5f, 0.5f};
  const struct {
    int dragged;
    float zoom;
    int turns;
    float forced_aspect;
    CropRect current, proposed, result;
  } kCases[] = {
      // Beyond the photo; too small, where the dragged sides give way.
      {kWholeCrop, 1, 0, 0, {}, {-0.3f, 0.2f, 0.3f, 0.8f}, {0, 0.2f, 0.6f, 0.8f}},
      {kRightEdge, 1, 0, 0, wide, {0.1f, 0.1f, 0.11f, 0.5f}, {0.1f, 0.1f, 0.132f, 0.5f}},
      {kTopLeft, 1, 0, 0, {0.2f, 0.2f, 0.8f, 0.8f}, {0.79f, 0.79f, 0.8f, 0.8f}, {0.768f, 0.768f, 0.8f, 0.8f}},
      {kBottomLeft, 1, 0, 0, {0.2f, 0.2f, 0.8f, 0.8f}, {0.79f, 0.2f, 0.8f, 0.21f}, {0.768f, 0.2f, 0.8f, 0.232f}},
      // Nearly square: 7 and 9 percent off, then 13 percent from a square, also zoomed in; a corner is left alone.
      {kRightEdge, 1, 0, 0, wide, {0.1f, 0.1f, 0.529f, 0.5f}, square},
      {kRightEdge, 1, 0, 0, wide, {0.1f, 0.1f, 0.538f, 0.5f}, {0.1f, 0.1f, 0.538f, 0.5f}},
      {kRightEdge, 1, 0, 0, square, {0.1f, 0.1f, 0.555f, 0.5f}, square},
      {kRightEdge, 2, 0, 0, square, {0.1f, 0.1f, 0.555f, 0.5f}, {0.1f, 0.1f, 0.555f, 0.5f}},
      {kBottomRight, 1, 0, 0, wide, {0.1f, 0.1f, 0.51f, 0.5f}, {0.1f, 0.1f, 0.51f, 0.5f}},
      // A ratio of 2:1, which a quarter turn makes 1:2.
      {kRightEdge, 1, 1, 2, {0.1f, 0.1f, 0.3f, 0.5f}, {0.1f, 0.1f, 0.2f, 0.5f}, {0.1f, 0.3f, 0.2f, 0.5f}},
  };
  for (const auto& c : kCases) {
    SCOPED_TRACE(&c - kCases);
    ExpectNear(MagicMove(c.turns * 1.57079637f, 0, 1000, 1000, c.zoom, 1, c.dragged, c.forced_aspect, true, c.current,
                         c.proposed),
               c.result);
  }
  // Too small a pinch keeps its ratio and centre.
  ExpectNear(MagicPinch(0, 0, 1000, 1000, 1, wide, {0.49f, 0.495f, 0.51f, 0.505f}), {0.468f, 0.484f, 0.532f, 0.516f});

  platform::TakeLogLines();
  EXPECT_EQ(MagicStraighten(0, 0, 0.1f, 40, 1000, 0, square), square);
  EXPECT_EQ(platform::TakeLogLines().size(), 1);
}

TEST_F(CropGesturesTest, CropStaysBeforeThereIsAPhoto) {
  const CropRect crop{0.1f, 0.2f, 0.5f, 0.6f};
  const RendererState state;
  const int width = state.imageWidth, height = state.imageHeight;
  for (const CropRect& result : {
           MagicMove(0, 0.1f, width, height, 1, 1, kRightEdge, 0, true, crop, {0.1f, 0.2f, 0.6f, 0.6f}),
           MagicMove(0, 0.1f, width, height, 1, 1, kTopLeft, 0, true, crop, {0.2f, 0.3f, 0.5f, 0.6f}),
           MagicPinch(0, 0.1f, width, height, 1, crop, {0.2f, 0.3f, 0.4f, 0.5f}),
           MagicStraighten(0, 0, 0.1f, width, height, 0, crop),
           FollowCrop(0, 0.1f, 0.1f, width, height, crop),
           GetUserFriendlyCropCoordinates(crop, 0, 0, width, height),
           ChangeToDesiredCropRect(state.ImageAspect(), 0, 0, false, 1, crop),
       }) {
    ExpectNear(result, crop);
  }
}

}  // namespace
}  // namespace lumora_editing_mobile
