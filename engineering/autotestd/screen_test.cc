#include <linux/input.h>

#include <filesystem>

#include "engineering/autotestd/daemon_fixture.h"

namespace autotestd {
namespace {

class ScreenTest : public DaemonTest {
 protected:
  ScreenTest() { handset_.AddInput(0, "focaltech_ts", "axis 53 100 4196\naxis 54 100 8292\n"); }

  // Draws along the edge of the screen, round its corners, but not over the cells that hold these points.
  void TraceEdge(const std::vector<std::pair<int, int>>& left_out) const {
    constexpr int kWidth = 480, kHeight = 800, kStep = 16, kFromEdge = 30;
    const auto touch = [&](int x, int y) {
      for (const auto& [skipped_x, skipped_y] : left_out) {
        if (x / 96 == skipped_x / 96 && y / 72 == skipped_y / 72) return;
      }
      handset_.TouchMove(x, y);
    };
    for (int y = kFromEdge; y < kHeight - kFromEdge; y += kStep) touch(kFromEdge, y);
    for (int x = kFromEdge; x < kWidth - kFromEdge; x += kStep) touch(x, kHeight - kFromEdge);
    for (int y = kHeight - kFromEdge; y > kFromEdge; y -= kStep) touch(kWidth - kFromEdge, y);
    for (int x = kWidth - kFromEdge; x > kFromEdge; x -= kStep) touch(x, kFromEdge);
  }
};

TEST_F(ScreenTest, ColoursAreShownAndJudged) {
  StartDaemon();
  constexpr uint32_t kColours[] = {0xFFFFFF, 0xFF0000, 0x00FF00, 0x0000FF, 0x000000, 0x21101C};
  for (int code = 0; code < 6; ++code) {
    EXPECT_EQ(Ask(2, {33, code}), "0");
    EXPECT_EQ(handset_.ShownPicture().At(240, 400), kColours[code]);
  }
  EXPECT_EQ(Judge(2, {32}, "是否看到了白黑红绿蓝5种颜色？", KEY_VOLUMEDOWN), "0");
  EXPECT_EQ(Ask(3, {5}), "1: 00");
  EXPECT_EQ(handset_.ShownPicture().At(20, 780), 0u);
}

TEST_F(ScreenTest, NoColourPassesWithoutAScreen) {
  std::filesystem::remove(handset_.Path("/dev/graphics/fb0"));
  StartDaemon();
  EXPECT_EQ(Ask(2, {33, 0}), "-1");
}

TEST_F(ScreenTest, TouchPanelReportsItsFirstTwoPoints) {
  StartDaemon();
  EXPECT_EQ(Ask(12, {7, 1}), "1: 00");
  EXPECT_TRUE(Shows("测试成功!"));
  Send(12, {7, 2});
  ASSERT_TRUE(Logs("tp_width=480,h=800"));
  handset_.TouchDown(300, 517);
  handset_.TouchMove(300, 517);
  handset_.TouchMove(299, 520);
  handset_.TouchMove(290, 530);
  EXPECT_EQ(Reply(), "8: 01 2C 02 05 01 2B 02 08");
  EXPECT_EQ(Ask(3, {11}), "1: 00");
  EXPECT_EQ(Judge(12, {7, 2}, "", KEY_VOLUMEUP), "1: 02");

  handset_.AddInput(0, "focaltech_ts");  // without axes
  EXPECT_EQ(Ask(12, {7, 1}), "1: 01");
  handset_.AddInput(0, "unknown_ts");
  EXPECT_EQ(Ask(12, {7, 1}), "1: 01");
}

TEST_F(ScreenTest, TouchPanelMustSeeTheWholeEdge) {
  StartDaemon();
  Send(12, {32, 7});
  ASSERT_TRUE(Logs("tp_width=480,h=800"));
  TraceEdge({{240, 0}});
  ASSERT_TRUE(Logs("rect_cnt=31"));
  handset_.Press(KEY_HOME);
  EXPECT_EQ(Reply(), "1: 01");
  EXPECT_TRUE(Shows("测试失败!"));

  Send(12, {32, 7});
  ASSERT_TRUE(Logs("tp_width=480,h=800", 2));
  TraceEdge({});
  ASSERT_TRUE(Logs("rect_cnt=32"));
  handset_.Press(KEY_HOME);
  EXPECT_EQ(Reply(), "1: 00");
  EXPECT_TRUE(Shows("测试成功!"));

  EXPECT_EQ(Judge(12, {32, 7}, "", KEY_VOLUMEUP), "1: 02");
  EXPECT_TRUE(Shows("未测"));
}

}  // namespace
}  // namespace autotestd
