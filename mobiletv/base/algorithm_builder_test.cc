#include "mobiletv/base/algorithm_builder.h"

#include <gtest/gtest.h>

#include <algorithm>

namespace {

TEST(AlgorithmBuilderTest, TablesHoldTheirFunctions) {
  const AlgorithmBuilder& tables = algorithm_builder;
  for (int i = 1; i < 256; ++i) EXPECT_EQ(tables.log2[i], 31 - __builtin_clz(i));
  for (int i = 1; i < 256; ++i) EXPECT_EQ(tables.reverse[tables.reverse[i]], i);
  // The upper word of the product divides small numbers exactly; 2^32 itself, for 1, does not fit.
  for (int i = 2; i < 256; ++i) EXPECT_EQ(uint64_t{tables.reciprocal[i]} * 65535 >> 32, 65535u / i);
  EXPECT_EQ(tables.reverse[0x12], 0x48);
  for (int i = -1024; i < 1280; ++i) EXPECT_EQ(tables.clip_table()[i], std::clamp(i, 0, 255));
  EXPECT_EQ(tables.hamming84[0x15], 0);
  EXPECT_EQ(tables.hamming84[0x14], 0);
  EXPECT_EQ(tables.hamming84[0x5E ^ 0x80], 3);
  EXPECT_EQ(tables.hamming84[0xEA], 15);
}

// The published check values over "123456789".
TEST(AlgorithmBuilderTest, CrcsMatchTheirCheckValues) {
  const auto crc = [](AlgorithmBuilder::Crc kind, uint32_t start) {
    return algorithm_builder.crc(kind, start, "123456789", 9);
  };
  EXPECT_EQ(crc(AlgorithmBuilder::CRC_8_ATM, 0), 0xF4u);
  EXPECT_EQ(__builtin_bswap16(crc(AlgorithmBuilder::CRC_16_ANSI, 0)), 0xFEE8);
  EXPECT_EQ(__builtin_bswap16(crc(AlgorithmBuilder::CRC_16_CCITT, 0)), 0x31C3);
  EXPECT_EQ(__builtin_bswap32(crc(AlgorithmBuilder::CRC_32_IEEE, 0xFFFFFFFF)), 0x0376E6E7u);
  EXPECT_EQ(~crc(AlgorithmBuilder::CRC_32_REFLECTED, 0xFFFFFFFF), 0xCBF43926u);
}

}  // namespace
