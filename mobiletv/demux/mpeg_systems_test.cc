#include "mobiletv/demux/mpeg_systems.h"

#include <gtest/gtest.h>

#include <vector>

namespace {

// What a file has, and when it is due, in milliseconds.
TEST(MpegClockTest, TimesGoOnBehindJoints) {
  struct Packet {
    char kind;  // video, sound
    int64_t time, due;
  };
  struct Case {
    const char* name;
    int64_t start;
    std::vector<Packet> packets;
  };
  for (const auto& [name, start, packets] : {
           Case{"short parts, where sound comes later to the joint",
                NO_TIME,
                {{'v', 500, 500},
                 {'s', 480, 480},
                 {'v', 3460, 3460},
                 {'v', 500, 3500},
                 {'s', 3470, 3470},
                 {'s', 480, 3480},
                 {'v', 540, 3540}}},
           {"a tunnel", NO_TIME, {{'v', 0, 0}, {'s', 0, 0}, {'v', 60000, 40}, {'s', 60020, 60}}},
           {"sound far behind the pictures",
            NO_TIME,
            {{'v', 0, 0}, {'s', 0, 0}, {'v', 4000, 4000}, {'v', 8000, 8000}, {'s', 20, 20}}},
           {"B pictures", NO_TIME, {{'v', 0, 0}, {'v', 1600, 1600}, {'v', 800, 800}, {'v', 400, 400}}},
           {"a damaged time", NO_TIME, {{'v', 0, 0}, {'s', 0, 0}, {'v', 99999, 40}, {'v', 80, 80}, {'s', 80, 80}}},
           {"a jump into the second part", 9000, {{'s', 980, 9040}, {'v', 1500, 9560}}},
           {"a jump into the first part", 9000, {{'s', 8500, 8500}, {'v', 9000, 9000}}},
       }) {
    SCOPED_TRACE(name);
    MpegClock clock;
    clock.restart(start);
    for (const Packet& packet : packets) {
      const CodecType type = packet.kind == 'v' ? CODEC_TYPE_VIDEO : CODEC_TYPE_AUDIO;
      EXPECT_EQ(clock.due(packet.time * MpegClock::kTicks, type), packet.due);
    }
  }
}

}  // namespace
