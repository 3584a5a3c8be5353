#include <linux/input.h>

#include "engineering/autotestd/daemon_fixture.h"

namespace autotestd {
namespace {

using Calls = std::vector<std::string>;

TEST_F(DaemonTest, SwitchesASensorOfEachType) {
  handset_.Script("sensors", "sensor 3 5 light\nsensor 4 5 other light\nsensor 7 8 proximity\nactivate 7 -1\n");
  StartDaemon();
  handset_.Script("calls", "");
  EXPECT_EQ(Ask(21, {5}), "1: 00");
  EXPECT_EQ(Ask(21, {1}), "1: 01");
  EXPECT_EQ(Ask(21, {8}), "1: 01");
  handset_.Script("sensors", "sensor 7 8 proximity\nactivate 7 -1\nservice on\n");
  EXPECT_EQ(Ask(21, {8}), "1: 00");
  EXPECT_EQ(handset_.Calls(), (Calls{"sensor 3 on", "sensor 3 off", "sensor 7 on", "sensor 7 off", "sensor 7 on",
                                     "sensor 7 off", "sensor service: 7 off", "sensor service: 7 on"}));
  handset_.Script("absent", "sensors\n");
  EXPECT_EQ(Ask(21, {8}), "1: 01");
}

class AccelerationTest : public DaemonTest {
 protected:
  // Waits until the screen praises that axis, from 0.
  bool Passes(int axis) const {
    return platform::Eventually(
        [&] { return graphics::TextAt(handset_.ShownPicture(), 5 * 18, 35 * (axis + 8) - 1).starts_with("通过！"); });
  }
};

TEST_F(AccelerationTest, TheOperatorTurnsThePhone) {
  handset_.Write("/dev/lis3dh_acc", "");
  handset_.Script("acceleration", "axes 965 -964 1084\n");
  StartDaemon();
  Send(21, {32, 1});
  EXPECT_TRUE(Passes(0));
  EXPECT_TRUE(Shows("lis3dh"));
  handset_.Script("acceleration", "axes 0 -1083 1084\n");
  EXPECT_TRUE(Passes(1));
  handset_.Script("acceleration", "axes 0 0 -965\n");
  EXPECT_TRUE(Passes(2));
  handset_.Press(KEY_HOME);  // no verdict: what the sensor has shown holds
  EXPECT_EQ(Reply(), "1: 00");
  EXPECT_TRUE(Shows("测试成功!"));
  EXPECT_EQ(Ask(3, {28}), "1: 00");

  for (int key : {KEY_HOME, KEY_VOLUMEUP}) {  // held still
    Send(21, {32, 1});
    EXPECT_TRUE(Passes(2));
    handset_.Press(key);
    EXPECT_EQ(Reply(), "1: 01");
    EXPECT_EQ(Ask(3, {28}), key == KEY_HOME ? "1: 01" : "1: 02");
  }
}

TEST_F(DaemonTest, TheOperatorCoversTheLightSensor) {
  constexpr int kSensor = 2;
  handset_.AddInput(kSensor, "proximity");
  handset_.Write("/dev/epl2182_pls", "");
  StartDaemon();
  handset_.Script("calls", "");
  Send(21, {32, 2});
  ASSERT_TRUE(platform::Eventually([&] { return handset_.Calls("proximity sensor on").size() == 1; }));
  handset_.Send(kSensor, EV_ABS, ABS_DISTANCE, 0);
  EXPECT_TRUE(Shows("Proximity Sensor Near"));
  for (int lux : {90, 90}) handset_.Send(kSensor, EV_ABS, ABS_MISC, lux);
  handset_.Send(kSensor, EV_ABS, ABS_DISTANCE, 1);
  EXPECT_TRUE(Shows("Proximity Sensor Far"));
  EXPECT_EQ(handset_.Calls("light sensor off"), Calls());
  handset_.Send(kSensor, EV_ABS, ABS_MISC, 8);
  EXPECT_TRUE(Shows("测试成功!"));
  handset_.Press(KEY_HOME);
  EXPECT_EQ(Reply(), "1: 00");
  EXPECT_EQ(handset_.Calls("light sensor off").size(), 1u);
  EXPECT_EQ(Ask(3, {32}), "1: 00");
}

}  // namespace
}  // namespace autotestd
