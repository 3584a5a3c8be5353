#include "mobiletv/live/receiver_ring.h"

#include <gtest/gtest.h>

#include <memory>
#include <thread>

namespace {

// The reader thread writes numbers as fast as it can. After each change of the channel there is a gap in what comes
// out, and nothing from before it.
TEST(ReceiverRingTest, LosesNothingButTheOldChannel) {
  const auto ring = std::make_unique<ReceiverRing>();
  std::atomic<uint32_t> number = 0;
  std::atomic<bool> stop = false;
  std::thread reader([&] {
    uint32_t block[5000];
    for (int size = 1; !stop; size = size * 7 % 4999 + 1) {
      const uint32_t channel = ring->channel();
      for (int i = 0; i < size; ++i) block[i] = number++;
      int written = 0;
      while (!stop && ring->channel() == channel && written < size * 4) {
        written += ring->write(reinterpret_cast<const uint8_t*>(block) + written, size * 4 - written, channel);
      }
    }
  });

  int changes = 0;
  uint32_t expected = 0, earliest = 0;
  bool is_new_channel = false;
  for (uint64_t received = 0; received < 10 * ReceiverRing::kSize || changes == 0;) {
    const uint8_t* data;
    const int size = ring->peek(&data) & ~3;
    for (int at = 0; at < size; at += 4) {
      uint32_t value;
      memcpy(&value, data + at, 4);
      if (std::exchange(is_new_channel, false)) {
        ASSERT_GE(value, earliest);
        expected = value;
      }
      ASSERT_EQ(value, expected++);
    }
    ring->skip(size);
    received += size;
    if (size > 0 && size % 64 == 0) {
      earliest = number;  // at least what was numbered until now is of the old channel
      ring->skip_all();
      is_new_channel = true;
      ++changes;
    }
  }
  stop = true;
  reader.join();
  EXPECT_GT(changes, 0);
}

}  // namespace
