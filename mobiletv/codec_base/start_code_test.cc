#include "mobiletv/codec_base/start_code.h"

#include <gtest/gtest.h>

#include <random>
#include <vector>

namespace {

// In one piece or in many, each code is found once.
TEST(StartCodeTest, FindsCodesAcrossPieces) {
  std::minstd_rand random;
  for (int round = 0; round < 2000; ++round) {
    std::vector<uint8_t> stream(random() % 40);
    for (uint8_t& byte : stream) byte = random() % 8 ? random() % 3 : random() >> 8;
    std::vector<int> expected, found;
    for (size_t i = 3; i < stream.size(); ++i) {
      if (stream[i - 3] == 0 && stream[i - 2] == 0 && stream[i - 1] == 1) expected.push_back(i);
    }

    uint32_t state = ~0u;
    const uint8_t* const end = stream.data() + stream.size();
    for (const uint8_t* piece = stream.data(); piece < end;) {
      const uint8_t* const piece_end = piece + std::min<int>(end - piece, 1 + random() % 20);
      while (piece < piece_end) {
        piece = ff_find_start_code(piece, piece_end, &state);
        EXPECT_EQ(state & 0xFF, piece[-1]);
        if (state >> 8 == 1) found.push_back(piece - 1 - stream.data());
      }
    }
    ASSERT_EQ(found, expected);
  }
}

TEST(StartCodeTest, UnitsEndWithThePacket) {
  const uint8_t packet[] = {9, 0, 0, 1, 5, 7, 8, 0, 0, 1, 6, 0, 0, 1, 7};
  std::vector<std::pair<int, int>> units;
  for (StartCodeUnits unit(packet, sizeof packet); unit.next();) units.push_back({unit.code, unit.size()});
  EXPECT_EQ(units, (std::vector<std::pair<int, int>>{{5, 2}, {6, 0}, {7, 0}}));
}

}  // namespace
