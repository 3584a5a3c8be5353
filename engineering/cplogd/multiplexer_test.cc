#include "engineering/cplogd/multiplexer.h"

#include <gtest/gtest.h>
#include <sys/socket.h>
#include <unistd.h>

#include <functional>
#include <memory>
#include <string>

namespace cplogd {
namespace {

// One end of a socket pair that is readable from the start.
class Readable : public FdHandler {
 public:
  Readable(Multiplexer& multiplexer, std::function<void()> action)
      : FdHandler(multiplexer), action_(std::move(action)) {
    int ends[2];
    EXPECT_EQ(socketpair(AF_UNIX, SOCK_STREAM, 0, ends), 0);
    EXPECT_EQ(write(ends[1], "x", 1), 1);
    fd_ = ends[0];
    peer_ = ends[1];
  }
  ~Readable() override { close(peer_); }
  void process(int) override { action_(); }

 private:
  std::function<void()> action_;
  int peer_;
};

TEST(Multiplexer, ServesInOrderAndNeverWhoHasLeftInTheSamePass) {
  Multiplexer multiplexer;
  std::string served;
  std::unique_ptr<Readable> last;
  Readable first(multiplexer, [&] {
    served += "a";
    last.reset();
  });
  Readable second(multiplexer, [&] {
    served += "b";
    second.del_events(POLLIN);
  });
  last = std::make_unique<Readable>(multiplexer, [&] { served += "c"; });
  for (Readable* handler : {&first, &second, last.get()}) EXPECT_EQ(handler->add_events(POLLIN), 0);
  multiplexer.timers().add_timer(0, [&] { served += "t"; });
  multiplexer.run_once();
  multiplexer.run_once();
  EXPECT_EQ(served, "taba");
}

TEST(Multiplexer, HasPlaceForTwenty) {
  Multiplexer multiplexer;
  std::vector<std::unique_ptr<Readable>> handlers;
  for (int i = 0; i < 21; ++i) {
    handlers.push_back(std::make_unique<Readable>(multiplexer, [] {}));
    EXPECT_EQ(handlers.back()->add_events(POLLIN), i < 20 ? 0 : -1);
  }
  EXPECT_EQ(handlers[3]->add_events(POLLIN), 0);  // has its place already
  handlers[3]->del_events(POLLIN);
  EXPECT_EQ(handlers[20]->add_events(POLLIN), 0);
}

TEST(TimerManager, FiresInOrderOfTimeThenOfAdding) {
  TimerManager timers;
  std::string fired;
  const auto add = [&](unsigned milliseconds, char name) {
    return timers.add_timer(milliseconds, [&fired, name] { fired += name; });
  };
  EXPECT_EQ(timers.get_timeout(), -1);
  const TimerManager::TimerHandle late = add(60000, 'l'), gone = add(0, 'x'), moved = add(0, 'm');
  add(0, 'a');
  add(0, 'b');
  timers.add_timer(0, [&] { add(0, 'n'); });
  timers.delete_timer(gone);
  EXPECT_EQ(timers.set_timer(moved, 20), 0);
  timers.process();
  EXPECT_EQ(fired, "abn");
  EXPECT_LE(timers.get_timeout(), 20);
  usleep(21000);
  timers.process();
  EXPECT_EQ(fired, "abnm");
  EXPECT_EQ(timers.set_timer(moved, 0), -1);
  EXPECT_GT(timers.get_timeout(), 50000);
  EXPECT_EQ(timers.set_timer(late, 0), 0);
  EXPECT_EQ(timers.get_timeout(), 0);
}

}  // namespace
}  // namespace cplogd
