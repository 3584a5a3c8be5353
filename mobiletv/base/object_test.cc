#include "mobiletv/base/object.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <memory>
#include <string>
#include <vector>

#include "mobiletv/base/thread.h"
#include "platform/log_lines.h"

namespace {

std::vector<std::string> events;

// A port that serves when its build gets the right number.
template <int kNumber>
class Port : public Object {
 public:
  ~Port() override { events.push_back("end " + std::to_string(kNumber)); }

  static int build(void* block, int number, const char* name) {
    Port* port = new (block) Port;
    port->buffer = pool_alloc(port, 100);
    events.push_back(name);
    return number == kNumber ? 0 : -1;
  }

  void* buffer;
};

constexpr ObjBuilder<int, const char*> kPorts[] = {{sizeof(Port<1>), Port<1>::build, "One"},
                                                   {sizeof(Port<2>), Port<2>::build, "Two"}};

TEST(ObjectNewTest, TakesTheFirstThatCanBeBuilt) {
  using testing::ElementsAre;
  platform::TakeLogLines();
  std::unique_ptr<Object> port(object_new(kPorts, 2, 2, "try"));
  EXPECT_NE(dynamic_cast<Port<2>*>(port.get()), nullptr);
  EXPECT_EQ(object_new(kPorts, 2, 3, "again"), nullptr);
  EXPECT_EQ(object_new(kPorts, 0, 1, "never"), nullptr);
  port.reset();
  EXPECT_THAT(events, ElementsAre("try", "end 1", "try", "again", "end 1", "again", "end 2", "end 2"));
  std::vector<std::string> lines;
  for (const auto& line : platform::TakeLogLines()) lines.push_back(line.text);
  EXPECT_THAT(lines,
              ElementsAre("build One failed\r\n", "build Two ok\r\n", "build One failed\r\n", "build Two failed\r\n"));
}

TEST(ThreadTest, ReturnsTheResultAndCanStartAgain) {
  Thread thread;
  int numbers[] = {1, 2};
  const Thread::Entry increment = [](void* number) {
    ++*static_cast<int*>(number);
    return number;
  };
  EXPECT_EQ(thread.start(increment, &numbers[0]), 0);
  EXPECT_EQ(thread.start(increment, &numbers[1]), 0);  // joins the first
  EXPECT_EQ(numbers[0], 2);
  EXPECT_EQ(thread.join(), &numbers[1]);
  EXPECT_EQ(numbers[1], 3);
  EXPECT_EQ(thread.join(), nullptr);
}

}  // namespace
