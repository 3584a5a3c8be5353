#pragma once

#include <cutils/properties.h>
#include <gtest/gtest.h>

#include <algorithm>
#include <set>
#include <sstream>
#include <string>
#include <vector>

#include "engineering/factorymenu/key_queue.h"
#include "engineering/factorymenu/test_config.h"
#include "engineering/factorymenu/test_results.h"
#include "engineering/graphics/testing/screen_text.h"
#include "platform/testing/hardware/scripted_handset.h"

// The shipped menu on a scripted handset, with the test as its operator.
namespace factorymenu {

class MenuTest : public testing::Test {
 protected:
  MenuTest() { handset_.Script("clock", "faster 5"); }

  void TearDown() override { EXPECT_TRUE(LogLines("Sanitizer").empty()) << handset_.Output(menu_); }

  // Writes the configuration with these tests enabled and its further lines (sensors, keys), starts the program and
  // waits for the root menu.
  void StartMenu(const std::set<int>& enabled, const std::string& more = "") {
    std::string config = "# made by a test\n";
    for (int id = 0; id < kTestIds; ++id) {
      config += std::to_string(id) + "\t" + (enabled.contains(id) ? "1" : "0") + "\t\n";
    }
    handset_.Write("/system/etc/PCBA.conf", config + more);
    if (!handset_.Exists("/productinfo")) mkdir(handset_.Path("/productinfo").c_str(), 0755);
    RunMenu();
  }

  // Starts the program on what the handset holds.
  void RunMenu(const std::vector<std::string>& environment = {}) {
    // Dark, in place of what a program before it has left.
    handset_.Write("/dev/graphics/fb0", std::string(handset_.Read("/dev/graphics/fb0").size(), '\0'));
    menu_ = handset_.StartProgram(PROGRAM, {}, environment);
    ASSERT_TRUE(Shows("* orvessa factory test")) << handset_.Output(menu_);
  }

  // Chooses the row that ends in that text in the shown menu, on whichever page it is.
  void Choose(const std::string& text) {
    for (int page = 0; page < 4; ++page) {
      const std::vector<std::string> rows = MenuRows();
      const auto found = std::find_if(rows.begin(), rows.end(), [&](auto& row) { return row.ends_with(text); });
      if (found != rows.end()) return handset_.Tap(240, 80 * (found - rows.begin() + 1) + 40);
      PressAndWait(kMiddleButton);
    }
    FAIL() << "no row with " << text << "\n" << handset_.Output(menu_);
  }

  // In a menu that the root menu has just opened, where a tap that comes at once may be half a double tap.
  void LookAndChoose(const std::string& text) {
    usleep(500'000);
    Choose(text);
  }

  // Presses a key in a menu and returns when the menu has taken it.
  void PressAndWait(int key) const {
    const size_t before = LogLines("ui_wait_key is").size();
    PressKey(key);
    EXPECT_TRUE(handset_.WaitFor(menu_, [&] { return LogLines("ui_wait_key is").size() > before; }));
  }

  // Chooses the item in the list of the phone's single tests, from there or from the root menu.
  void StartItem(const std::string& title) {
    const std::string root = "* orvessa factory test", list = "* phone test item";
    std::string menu;
    ASSERT_TRUE(handset_.WaitFor(menu_, [&] { return (menu = Title()) == root || menu == list; }));
    if (menu == root) Choose("> phone single test item");
    ASSERT_TRUE(Shows(list));
    Choose(title);
  }

  // What the screen says: the title bar, the rows of a menu, and the text rows of a test from row 2 on, all without the
  // empty ones at the end.
  std::string Title() const { return BarText(handset_.ShownPicture(), 0); }
  std::vector<std::string> MenuRows() const { return MenuRowsOf(handset_.ShownPicture()); }
  std::vector<std::string> Rows() const { return RowsOf(handset_.ShownPicture()); }

  // The colour of the text in a line of pixels; 0 without one.
  uint32_t ColourAt(int y) const {
    const platform::Picture picture = handset_.ShownPicture();
    for (int x = 0; x < picture.width; ++x) {
      if (picture.At(x, y) != picture.At(picture.width - 1, y)) return picture.At(x, y);
    }
    return 0;
  }

  // Waits until the title or a row contains the text.
  bool Shows(const std::string& text) const {
    return handset_.WaitFor(menu_, [&] {
      const platform::Picture picture = handset_.ShownPicture();
      std::vector<std::string> rows = RowsOf(picture), menu_rows = MenuRowsOf(picture);
      rows.insert(rows.end(), menu_rows.begin(), menu_rows.end());
      rows.push_back(BarText(picture, 0));
      return std::any_of(rows.begin(), rows.end(), [&](auto& row) { return row.find(text) != row.npos; });
    });
  }

  // Waits until a test shows the text and asks the operator.
  void WaitForQuestion(const std::string& text) {
    ASSERT_TRUE(Shows(text)) << handset_.Output(menu_);
    ASSERT_TRUE(handset_.WaitFor(menu_, [&] { return LogLines("waite key").size() > asked_; }));
    asked_ = LogLines("waite key").size();
  }

  // Answers that question with a key or a button of the screen.
  void Answer(const std::string& text, int key) {
    WaitForQuestion(text);
    PressKey(key);
  }
  // In an automatic run, where an answer that comes at once was meant for the last test.
  void LookAndAnswer(const std::string& text, int key) {
    WaitForQuestion(text);
    usleep(500'000);
    PressKey(key);
  }

  void PressKey(int key) const {
    switch (key) {
      case kLeftButton:
        return handset_.Tap(50, 750);
      case kMiddleButton:
        return handset_.Tap(240, 750);
      case kRightButton:
        return handset_.Tap(430, 750);
      default:
        return handset_.Press(key);
    }
  }

  // Waits until the result file has that result for the test.
  bool Records(int id, int result, const char* file = kPhoneResults) const {
    return handset_.WaitFor(menu_, [&] {
      const std::string records = handset_.Read(file);
      return records.size() == 4 * kTestIds && records[4 * id + 3] == result;
    });
  }

  // The log lines of the program so far that contain the text.
  std::vector<std::string> LogLines(const std::string& text) const {
    std::vector<std::string> lines;
    std::istringstream log(handset_.Output(menu_));
    for (std::string line; std::getline(log, line);) {
      if (line.find(text) != line.npos) lines.push_back(line);
    }
    return lines;
  }

  platform::ScriptedHandset handset_;
  pid_t menu_ = -1;

 private:
  // The title or a row of a menu, which may have two lines.
  static std::string BarText(const platform::Picture& picture, int y) {
    const std::string first = graphics::TextAt(picture, 0, y + 38);
    return first.empty() ? graphics::TextAt(picture, 0, y + 57) : first + " " + graphics::TextAt(picture, 0, y + 73);
  }

  static std::vector<std::string> MenuRowsOf(const platform::Picture& picture) {
    std::vector<std::string> rows;
    for (int y = 80; y + 80 <= 700; y += 80) rows.push_back(BarText(picture, y));
    return WithoutEmptyEnd(rows);
  }

  static std::vector<std::string> RowsOf(const platform::Picture& picture) {
    std::vector<std::string> rows;
    for (int y = 80; y + 35 <= 700; y += 35) rows.push_back(graphics::TextAt(picture, 0, y + 34));
    return WithoutEmptyEnd(rows);
  }

  static std::vector<std::string> WithoutEmptyEnd(std::vector<std::string> rows) {
    while (!rows.empty() && rows.back().empty()) rows.pop_back();
    return rows;
  }

  size_t asked_ = 0;  // questions to the operator, by their log lines
};

}  // namespace factorymenu
