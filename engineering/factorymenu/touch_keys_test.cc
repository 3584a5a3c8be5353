#include "engineering/factorymenu/touch_keys.h"

#include <fcntl.h>
#include <gtest/gtest.h>

#include "engineering/factorymenu/key_queue.h"
#include "engineering/factorymenu/test_config.h"
#include "engineering/graphics/graphics.h"
#include "platform/device.h"
#include "platform/testing/hardware/scripted_handset.h"

namespace factorymenu {
namespace {

constexpr int kRows = 7;

std::vector<input_event> operator+(std::vector<input_event> events, const std::vector<input_event>& more) {
  events.insert(events.end(), more.begin(), more.end());
  return events;
}

class TouchKeysTest : public testing::Test {
 protected:
  TouchKeysTest() {
    graphics::gfx_init();
    handset_.AddInput(2, "old panel", "axis 53 0 479\naxis 54 0 799\n");
    key_info.clear();
  }
  ~TouchKeysTest() override { graphics::gfx_exit(); }

  // What the events of a panel put into the queue.
  static std::vector<Key> KeysOf(const std::vector<input_event>& events, int number) {
    TouchKeys touch(kRows);
    ui_clear_key_queue();
    const int device = open(platform::DevicePath("/dev/input/event" + std::to_string(number)).c_str(), O_RDONLY);
    for (const input_event& event : events) touch.Handle(device, event);
    close(device);
    return Queued();
  }

  static std::vector<Key> Queued() {
    std::vector<Key> keys;
    while (const std::optional<Key> key = ui_wait_key(std::chrono::steady_clock::time_point())) keys.push_back(*key);
    return keys;
  }

  static input_event Event(int type, int code, int value = 0) {
    input_event event = {};
    event.type = type;
    event.code = code;
    event.value = value;
    return event;
  }

  // Frames of a panel without tracks, in pixels, and one without a finger.
  static std::vector<input_event> Touch(int x, int y) {
    return {Event(EV_ABS, ABS_MT_POSITION_X, x), Event(EV_ABS, ABS_MT_POSITION_Y, y), Event(EV_SYN, SYN_MT_REPORT),
            Event(EV_SYN, SYN_REPORT)};
  }
  static std::vector<input_event> Release() { return {Event(EV_SYN, SYN_MT_REPORT), Event(EV_SYN, SYN_REPORT)}; }

  static std::vector<Key> KeysAt(int x, int y) { return KeysOf(Touch(x, y) + Release(), 2); }

  const platform::ScriptedHandset handset_;
};

TEST_F(TouchKeysTest, PlacesOnTheScreenAreKeys) {
  const struct {
    int x, y;
    std::vector<Key> keys;
  } kTaps[] = {{10, 790, {{Key::kButton, kLeftButton}}},
               {130, 710, {{Key::kButton, kLeftButton}}},
               {470, 790, {{Key::kButton, kRightButton}}},
               {240, 710, {{Key::kButton, kMiddleButton}}},
               {150, 750, {}},
               {5, 200, {{Key::kMenuRow, 2}}},
               {475, 600, {{Key::kMenuRow, kRows}}},
               {240, 40, {}}};
  for (const auto& tap : kTaps) EXPECT_EQ(KeysAt(tap.x, tap.y), tap.keys) << tap.x << " " << tap.y;
}

TEST_F(TouchKeysTest, TheBoardHasKeysBesideTheScreen) {
  const std::vector<Key> middle = {{Key::kButton, kMiddleButton}};
  key_info.push_back({139, false, "Menu", "menu"});
  EXPECT_EQ(KeysAt(240, 750), middle);  // without the board's file too
  handset_.Write("/sys/board_properties/virtualkeys.old panel",
                 "# menu\n0x01:139:240:820:100:60:0x02:1:240:750:99:99:0x01:158:400:820:100:60:0x01:7\n");
  EXPECT_EQ(KeysAt(240, 799), (std::vector<Key>{{Key::kHardware, 139}}));
  EXPECT_EQ(KeysAt(380, 799), (std::vector<Key>{{Key::kHardware, kBack}}));
  EXPECT_EQ(KeysAt(240, 750), middle);
}

TEST_F(TouchKeysTest, FollowsTheFirstOfTwoFingers) {
  const auto frame = [](int id, int slot, int x, int y) {
    return std::vector<input_event>{Event(EV_ABS, ABS_MT_TRACKING_ID, id), Event(EV_ABS, ABS_MT_SLOT, slot),
                                    Event(EV_ABS, ABS_MT_POSITION_X, x), Event(EV_ABS, ABS_MT_POSITION_Y, y),
                                    Event(EV_SYN, SYN_REPORT)};
  };
  const std::vector<input_event> lift = {Event(EV_ABS, ABS_MT_TRACKING_ID, -1), Event(EV_SYN, SYN_REPORT)};
  EXPECT_EQ(KeysOf(frame(7, 0, 100 + 2048, 100 + 1536) + frame(7, 1, 100, 100) + lift + lift, 0),  // in panel units
            (std::vector<Key>{{Key::kMenuRow, 1}}));
}

}  // namespace
}  // namespace factorymenu
