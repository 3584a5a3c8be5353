#include "engineering/factorymenu/menus.h"

#include <time.h>
#include <unistd.h>

#include <iterator>

#include "engineering/factorymenu/information.h"
#include "engineering/factorymenu/menu.h"
#include "engineering/factorymenu/menu_log.h"
#include "engineering/factorymenu/screen.h"
#include "engineering/factorymenu/test_items.h"
#include "engineering/factorymenu/test_results.h"

namespace factorymenu {
namespace {

constexpr struct {
  const char* title;
  void (*run)();
} kRootItems[] = {
    {"> RF CALI test", test_cali_info},
    {"> version", test_version_show},
    {"> phone info test", test_phone_info_show},
    {"> board auto test", PCBA_auto_all_test},
    {"> phone auto test", auto_all_test},
    {"> board single test item", show_pcba_test_menu},
    {"> phone single test item", show_phone_test_menu},
    {"> sampling items", show_suggestion_test_menu},
    {"> phone info", show_phone_info_menu},
    {"> pcba test report", show_pcba_test_result},
    {"> phone test report", show_phone_test_result},
    {"> sampling items test report", show_suggestion_test_result},
};

// Shows a list of tests until the operator goes back. `row` gives the text for an item, anew after each test.
void run_list(TestMode mode, const char* title, std::span<const TestItem> list, std::string (*row)(const TestItem&)) {
  pcba_phone = mode;
  const std::vector<TestItem> items = enabled_items(list);
  for (int chosen = 0;;) {
    std::vector<std::string> rows;
    for (const TestItem& item : items) rows.push_back(row(item));
    chosen = ui_show_menu(title, rows, false, chosen);
    if (chosen < 0) return;
    run_item(items[chosen]);
  }
}

std::string title_row(const TestItem& item) { return item.title; }

// "test lcd:success"
std::string report_row(const TestItem& item) {
  static constexpr const char* kStates[] = {"not test", "success", "fail", "not support"};
  const size_t result = result_record(item.id)->result;
  return std::string(item.title + 2) + ":" + kStates[result < std::size(kStates) ? result : 0];
}

void warn(const char* text) {
  ui_clear_screen();
  ui_print(2, kRed, "%s", text);
  gfx_flip();
  sleep(2);
}

}  // namespace

void show_bad_configuration() { warn("PCBA.conf missing or damaged, tests left out"); }
void show_no_result_file() { warn("no result file"); }

void show_root_menu() {
  std::vector<std::string> titles;
  for (const auto& item : kRootItems) titles.push_back(item.title);
  const char* root_title = "* orvessa factory test ";
  int total = 0;
  for (int chosen = 0;;) {
    chosen = ui_show_menu(root_title, titles, true, chosen);
    menu_log("mmitest select menu = <%s>", kRootItems[chosen].title);
    const time_t start = time(nullptr);
    kRootItems[chosen].run();
    const int seconds = static_cast<int>(time(nullptr) - start);
    total += seconds;
    menu_log("mmitest select menu = <%s> consume time = %d", kRootItems[chosen].title, seconds);
    menu_log("mmitest select menu = <%s> total time consume = %d", root_title, total);
  }
}

void show_phone_test_menu() { run_list(kPhoneMode, "* phone test item ", phone_items, title_row); }
void show_pcba_test_menu() { run_list(kBoardMode, "* phone test item ", phone_items.subspan(1), title_row); }
void show_suggestion_test_menu() { run_list(kSamplingMode, "> sampling items", sampling_items, title_row); }

void show_phone_test_result() { run_list(kPhoneMode, "> phone test report", report_items, report_row); }
void show_pcba_test_result() { run_list(kBoardMode, "> pcba test report", report_items.subspan(1), report_row); }
void show_suggestion_test_result() {
  run_list(kSamplingMode, "> sampling items test report", sampling_items, report_row);
}

}  // namespace factorymenu
