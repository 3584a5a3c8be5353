#include "engineering/factorymenu/touch_keys.h"

#include <fcntl.h>
#include <gtest/gtest.h>

#include "engineering/factorymenu/graphics/graphics.h"
#include "engineering/factorymenu/key_queue.h"
#include "engineering/factorymenu/test_config.h"
#include "platform/device.h"
#include "platform/testing/hardware/scripted_handset.h"

namespace factorymenu {
namespace {

constexpr int kRows = 7;

class TouchKeysTest : public testing::Test {
 protected:
  TouchKeysTest() {
    graphics::gfx_init();
    handset_.AddInput(2, "old panel", "axis 53 0 479\naxis 54 0 799\n");
    key_info.clear();
  }
  ~TouchKeysTest() override { graphics::gfx_exit(); }

  // The key that the last of the events became, or 0.
  static int KeyOf(const std::vector<input_event>& events, int number) {
    TouchKeys touch(kRows);
    const int device = open(platform::DevicePath("/dev/input/event" + std::to_string(number)).c_str(), O_RDONLY);
    input_event last = {};
    for (input_event event : events) touch.Handle(device, &(last = event));
    close(device);
    return last.type == EV_KEY ? last.code : 0;
  }

  static input_event Event(int type, int code, int value = 0) {
    input_event event = {};
    event.type = type;
    event.code = code;
    event.value = value;
    return event;
  }

  // A tap as panels without tracks report it, in pixels.
  static int KeyAt(int x, int y) {
    return KeyOf(
        {Event(EV_ABS, ABS_MT_POSITION_X, x), Event(EV_ABS, ABS_MT_POSITION_Y, y), Event(EV_SYN, SYN_MT_REPORT),
         Event(EV_SYN, SYN_REPORT), Event(EV_SYN, SYN_MT_REPORT), Event(EV_SYN, SYN_REPORT)},
        2);
  }

  const platform::ScriptedHandset handset_;
};

TEST_F(TouchKeysTest, PlacesOnTheScreenAreKeys) {
  const struct {
    int x, y, key;
  } kTaps[] = {{10, 790, kLeftButton},
               {470, 790, kRightButton},
               {240, 710, kMiddleButton},
               {150, 750, 0},
               {5, 200, 2},
               {475, 600, kRows},
               {240, 40, 0}};
  for (const auto& tap : kTaps) EXPECT_EQ(KeyAt(tap.x, tap.y), tap.key) << tap.x << " " << tap.y;
}

TEST_F(TouchKeysTest, TheBoardHasKeysBesideTheScreen) {
  key_info.push_back({139, false, "Menu", "menu"});
  EXPECT_EQ(KeyAt(240, 750), kMiddleButton);  // without the board's file too
  handset_.Write("/sys/board_properties/virtualkeys.old panel",
                 "# menu\n0x01:139:240:820:100:60:0x02:1:240:750:99:99:0x01:158:400:820:100:60:0x01:7\n");
  EXPECT_EQ(KeyAt(240, 799), 139);
  EXPECT_EQ(KeyAt(380, 799), 158);
  EXPECT_EQ(KeyAt(240, 750), kMiddleButton);
}

TEST_F(TouchKeysTest, FollowsTheFirstOfTwoFingers) {
  const auto frame = [](int id, int slot, int x, int y) {
    return std::vector<input_event>{Event(EV_ABS, ABS_MT_TRACKING_ID, id), Event(EV_ABS, ABS_MT_SLOT, slot),
                                    Event(EV_ABS, ABS_MT_POSITION_X, x), Event(EV_ABS, ABS_MT_POSITION_Y, y),
                                    Event(EV_SYN, SYN_REPORT)};
  };
  std::vector<input_event> events = frame(7, 0, 100 + 2048, 100 + 1536);  // first row, in panel units
  for (const input_event& event : frame(7, 1, 100, 100)) events.push_back(event);
  events.push_back(Event(EV_ABS, ABS_MT_TRACKING_ID, -1));
  events.push_back(Event(EV_SYN, SYN_REPORT));
  EXPECT_EQ(KeyOf(events, 0), 1);
}

}  // namespace
}  // namespace factorymenu
