#include <gmock/gmock.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <chrono>

#include "mobiletv/base/stream_files.h"
#include "mobiletv/demux/demuxer.h"
#include "mobiletv/live/live_receiver.h"
#include "platform/testing/hardware/scripted_handset.h"

namespace {

using std::chrono::steady_clock;

constexpr int kFrequencies[] = {473143, 479143};

// Takes a stream that consists of one byte value.
struct Checker : FFAVDemuxer {
  int handle_live_data(const uint8_t* data, int size, int) override {
    taken += size;
    strange += size - std::count(data, data + size, expected);
    return 0;
  }

  char expected = 0;
  int taken = 0;
  int strange = 0;
};

struct Tuner {
  const char* name;
  const char* absent;  // hardware that would be taken before
  const char* mtv23x;
  std::vector<const char*> pipes;
  int quality;
  std::vector<std::string> last_calls;
};

class TunerReceiversTest : public testing::TestWithParam<Tuner> {
 protected:
  TunerReceiversTest() {
    simulate_file = String();
    handset_.Script("tuner", "channel 473143\nchannel 479143\nsignal 1 3 0 26 0 -60\nquality 70\n");
    for (const int frequency : kFrequencies) {
      handset_.Script(std::to_string(frequency) + ".ts", std::string(50 * 188, mark_of(frequency)));
    }
  }
  void plug_in(const Tuner& tuner) {
    handset_.Script("absent", tuner.absent);
    if (*tuner.mtv23x) handset_.Script("mtv23x", tuner.mtv23x);
    for (const char* pipe : tuner.pipes) ASSERT_EQ(mkfifo(handset_.Path(pipe).c_str(), 0600), 0);
  }
  static char mark_of(int frequency) { return frequency / 1000 % 100; }

  platform::ScriptedHandset handset_;
};

TEST_P(TunerReceiversTest, GivesNothingOfTheLastChannelAndEndsAtOnce) {
  constexpr int kChanges = 100;
  plug_in(GetParam());
  ObjectPtr<LiveReceiver> receiver = build_live_receiver(DVB_MODE_ISDB_T);
  ASSERT_TRUE(receiver);
  const ObjectPtr<Checker> checker(new Checker);
  for (int i = 0; i < kChanges; ++i) {
    const int frequency = kFrequencies[i % 2];
    ASSERT_EQ(receiver->lock_channel(frequency, 0, 0), 0);
    checker->expected = mark_of(frequency);
    checker->taken = 0;
    ASSERT_TRUE(platform::Eventually(
        [&] {
          receiver->consume_data(checker.get());
          return checker->taken > 0;
        },
        5));
    usleep(i * 7919 % 3000);
  }
  EXPECT_EQ(checker->strange, 0);
  EXPECT_EQ(receiver->statistics(0), GetParam().quality);
  EXPECT_LT(receiver->lock_channel(485143, 0, 0), 0) << "no signal";

  const auto start = steady_clock::now();
  receiver.reset();
  EXPECT_LT(steady_clock::now() - start, std::chrono::milliseconds(500));
  const std::vector<std::string> calls = handset_.Calls(), &expected = GetParam().last_calls;
  EXPECT_EQ(std::vector(calls.end() - expected.size(), calls.end()), expected);
}

const Tuner kTuners[] = {
    {"Mn8855x", "", "", {}, 3, {"tuner stream off", "tuner end", "tuner close"}},
    {"Mtv23x", "tuner", "quality 80", {}, 80, {"mtv23x stream off", "mtv23x end", "mtv23x close"}},
    {"Driver", "tuner", "", {"/dev/mtv350", "/dev/tsif0"}, 70, {"mtv350 off"}},
    {"DriverWithoutStreamDevice", "tuner", "", {"/dev/mtv350"}, 70, {"mtv350 off"}},
};
INSTANTIATE_TEST_SUITE_P(, TunerReceiversTest, testing::ValuesIn(kTuners),
                         [](const auto& info) { return info.param.name; });

// What could not be opened is left alone.
TEST_F(TunerReceiversTest, WithoutATunerThereIsNoReceiver) {
  handset_.Script("absent", "tuner");
  EXPECT_FALSE(build_live_receiver(DVB_MODE_ISDB_T));
  EXPECT_THAT(handset_.Calls(), testing::ElementsAre("tuner open", "mtv23x open"));
}

TEST_F(TunerReceiversTest, DriverIsAskedForTheNumberOfTheChannel) {
  plug_in(kTuners[2]);
  const ObjectPtr<LiveReceiver> receiver = build_live_receiver(DVB_MODE_ISDB_T);
  ASSERT_TRUE(receiver);
  for (const int frequency : {473143, 479143, 770000}) receiver->lock_channel(frequency, 0, 0);
  EXPECT_EQ(receiver->lock_channel(473143, 0, 1), -1);
  EXPECT_THAT(handset_.Calls("mtv350 scan"),
              testing::ElementsAre("mtv350 scan 13 473143", "mtv350 scan 14 479143", "mtv350 scan 62 770000"));
  EXPECT_FALSE(build_live_receiver(DVB_MODE_TS)) << "the driver's tuner does nothing else";
}

}  // namespace
