#include "mobiletv/base/object.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <string>
#include <vector>

#include "mobiletv/base/thread.h"
#include "platform/log_lines.h"

namespace {

std::vector<std::string> events;

class Port : public Object {
 public:
  virtual int number() const = 0;
};

// A base that is no Object and does not stand first in its classes.
struct PlainPort {
  virtual ~PlainPort() = default;
  virtual int number() const = 0;
};
struct Name {
  virtual ~Name() = default;
  const char* name = "";
};

// A port that serves when it gets the right number.
template <int kNumber, typename... Bases>
class NumberedPort : public Bases... {
 public:
  ~NumberedPort() override { events.push_back("end " + std::to_string(kNumber)); }

  int init(int number, const char* name) {
    events.push_back(name);
    return number == kNumber ? 0 : -1;
  }
  int number() const override { return kNumber; }
};

template <typename Base, typename... Others>
void take_the_first_that_serves() {
  using One = NumberedPort<1, Others..., Base>;
  using Two = NumberedPort<2, Others..., Base>;
  constexpr ObjBuilder<Base, int, const char*> kPorts[] = {row<One, &One::init>("One"), row<Two, &Two::init>("Two")};
  using testing::ElementsAre;
  platform::TakeLogLines();
  events.clear();
  ObjectPtr<Base> port = object_new(kPorts, 2, 2, "try");
  EXPECT_EQ(port->number(), 2);
  EXPECT_FALSE(object_new(kPorts, 2, 3, "again"));
  EXPECT_FALSE(object_new(kPorts, 0, 1, "never"));
  port.reset();
  EXPECT_THAT(events, ElementsAre("try", "end 1", "try", "again", "end 1", "again", "end 2", "end 2"));
  std::vector<std::string> lines;
  for (const auto& line : platform::TakeLogLines()) lines.push_back(line.text);
  EXPECT_THAT(lines,
              ElementsAre("build One failed\r\n", "build Two ok\r\n", "build One failed\r\n", "build Two failed\r\n"));
}

TEST(ObjectNewTest, TakesTheFirstThatServes) {
  take_the_first_that_serves<Port>();
  take_the_first_that_serves<PlainPort, Name>();
}

// Runs out of memory with 3 MB in hand.
class LargePort : public Port {
 public:
  int init(int* tries) {
    buffer_.reset(pool_array<uint8_t>(nullptr, 3 << 20));
    pool_alloc(this, 3 << 20);
    ++*tries;
    pool_alloc(nullptr, 1 << 30);
    return 0;
  }
  int number() const override { return 0; }

 private:
  PoolPtr<uint8_t> buffer_;
};

TEST(ObjectNewTest, LeavesNothingBehindWhenThePoolRunsOut) {
  constexpr ObjBuilder<Port, int*> kPort = row<LargePort, &LargePort::init>("Large");
  int tries = 0;
  for (int i = 0; i < 30; ++i) EXPECT_FALSE(pool_guarded([&] { object_new(&kPort, 1, &tries); }));
  EXPECT_EQ(tries, 30);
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
