#include <gtest/gtest.h>

#include <random>
#include <vector>

#include "mobiletv/base/algorithm_builder.h"
#include "mobiletv/base/bit_stream.h"
#include "mobiletv/base/vlc.h"

namespace {

TEST(BitStreamTest, WhatIsWrittenIsReadAndZerosFollow) {
  std::mt19937 random(1);
  std::vector<uint8_t> bytes(4000);
  std::vector<std::pair<uint32_t, int>> values;
  BitOutStream out(bytes.data(), bytes.size());
  while (out.position() < 3900) {
    const int count = 1 + random() % 32;
    const uint32_t value = random();
    out.put_bits(value, count);  // bits above the count are not written
    values.emplace_back(value & (0xFFFFFFFF >> (32 - count)), count);
  }
  out.flush_bits();

  // The bytes after the end are not zeros: they must not be seen.
  const int size = out.position();
  std::fill(bytes.begin() + size, bytes.end(), 0xFF);
  BitInStream in(bytes.data(), size);
  for (const auto& [value, count] : values) {
    ASSERT_EQ(in.get_long_bits(count), value);
  }
  ASSERT_LT(in.bits_left(), 8);
  for (int i = 0; i < 10; ++i) EXPECT_EQ(in.get_bits(25), 0u);
  EXPECT_LT(in.bits_left(), 0);
}

TEST(BitStreamTest, ReadsDimensions) {
  constexpr int32_t kTable[] = {160, 176, 240, 320, 352, 640, -8, 0, 704, 0};
  const std::pair<std::vector<uint8_t>, int> kDimensions[] = {{{0b01100000}, 320},
                                                              {{0b11000000}, 704},
                                                              {{0b11010000, 0b10100000}, 40},
                                                              {{0b11111111, 0b11100000, 0b01000000}, 1028}};
  for (const auto& [bytes, dimension] : kDimensions) {
    BitInStream bits(bytes.data(), bytes.size());
    EXPECT_EQ(get_dimension(bits, kTable), dimension);
  }
}

// A complete prefix code with random lengths of at most `longest` bits, by symbol.
std::vector<uint8_t> random_code(int longest, std::mt19937& random) {
  std::vector<uint8_t> lengths = {1, 1};
  for (int i = 0; i < 200; ++i) {
    uint8_t& length = lengths[random() % lengths.size()];
    if (length == longest) continue;
    ++length;
    lengths.push_back(length);
  }
  for (int i = 0; i < 20; ++i) lengths.insert(lengths.begin() + random() % lengths.size(), 0);
  return lengths;
}

// Codes that are read least significant bit first lie in the same bits, each byte reversed.
template <int kLongest, BitOrder kOrder = MSB_FIRST>
void encode_and_decode() {
  std::mt19937 random(kLongest);
  VLCDecoder<kLongest, kOrder> decoder;
  VLCEncoder encoder;
  for (int round = 0; round < 20; ++round) {
    const std::vector<uint8_t> lengths = random_code(kLongest, random);
    const PoolPtr<int32_t> nodes = vlc_fill_blen(lengths.data());
    decoder.init_vlc2(nodes.get(), vlc_read_node<int32_t>::p);
    encoder.init_vlc2(nodes.get(), vlc_read_node<int32_t>::p);
    uint8_t bytes[10000];
    BitOutStream out(bytes, sizeof bytes);
    std::vector<int> symbols;
    while (symbols.size() < 2000) {
      const int symbol = random() % lengths.size();
      if (lengths[symbol] == 0) continue;
      ASSERT_EQ(encoder[symbol] & 31, lengths[symbol]);
      out.put_bits(encoder[symbol] >> 5, lengths[symbol]);
      symbols.push_back(symbol);
    }
    out.flush_bits();
    if (kOrder == LSB_FIRST) {
      for (uint8_t& byte : bytes) byte = algorithm_builder.reverse[byte];
    }
    BitReader<kOrder> in(bytes, out.position());
    VLCDecoder<kLongest, kOrder> moved = std::move(decoder);
    std::swap(decoder, moved);
    for (int symbol : symbols) ASSERT_EQ(decoder.get_vlc_code(in), symbol);
    ASSERT_LT(in.bits_left(), 8);
  }
}

TEST(VLCTest, DecodesWhatItEncodes) {
  encode_and_decode<7>();
  encode_and_decode<11>();
  encode_and_decode<16>();
  encode_and_decode<22>();
  encode_and_decode<7, LSB_FIRST>();
  encode_and_decode<13, LSB_FIRST>();
  encode_and_decode<22, LSB_FIRST>();
}

TEST(VLCTest, CodesAreCanonicalAndInvalidOnesTakeOneBit) {
  const uint8_t kComplete[] = {1, 2, 3, 3}, kIncomplete[] = {2, 2, 2, 32};
  VLCEncoder encoder;
  encoder.init_vlc2(vlc_fill_blen(kComplete).get(), vlc_read_node<int32_t>::p);
  const uint32_t kCodes[] = {0 << 5 | 1, 2 << 5 | 2, 6 << 5 | 3, 7 << 5 | 3};
  for (int i = 0; i < 4; ++i) EXPECT_EQ(encoder[i], kCodes[i]);

  VLCDecoder<7> decoder;
  decoder.init_vlc2(vlc_fill_blen(kIncomplete).get(), vlc_read_node<int32_t>::p);
  BitInStream in("\xB0", 1);  // 10 11 0000
  EXPECT_EQ(decoder.get_vlc_code(in), 2);
  EXPECT_EQ(decoder.get_vlc_code(in), -1);
  EXPECT_EQ(in.position(), 3);
}

TEST(VLCTest, CodesMayBeGivenByTheirWords) {
  const uint8_t kLengths[] = {3, 0, 2}, kCodes[] = {7, 0, 1};  // 00, 10 and 110 are free
  const int32_t kSymbols[] = {50, 51, 52};
  VLCDecoder<7> decoder;
  decoder.init_vlc2(vlc_fill_codes(kLengths, kCodes, 3, kSymbols).get(), vlc_read_node<int32_t>::p);
  BitInStream in("\x7B\x20", 2);  // 01 111 01 10 01 00
  for (int value : {52, 50, 52, -1, 52, -1}) EXPECT_EQ(decoder.get_vlc_code(in), value);
}

TEST(RLTableTest, AddsSignsAndEscapes) {
  // 0s run 0 level 1; 10s run 2 level 3, last; 110 escape; 111 marker
  constexpr RLNode kNodes[] = {{1, 0, 1}, {2, 0x82, 3}, {3, 0, 0}, {3, 1, 0}};
  const auto code = [](int run_last, int level) { return level * 2048 + run_last; };
  const struct {
    EscapeType escape;
    std::vector<int> escapes;  // after the bits 00, 01, 10, 11
  } kEscapes[] = {{ESCAPE_PLAIN, {RL_GIVEN, RL_GIVEN, RL_GIVEN, RL_GIVEN}},
                  {ESCAPE_0_10_11, {RL_LARGER_LEVEL, RL_LARGER_LEVEL, RL_LONGER_RUN, RL_GIVEN}},
                  {ESCAPE_00_01_1, {RL_GIVEN, RL_LONGER_RUN, RL_LARGER_LEVEL, RL_LARGER_LEVEL}}};
  for (const auto& [escape, escapes] : kEscapes) {
    RLTable2<VLCDecoder<16>> table;
    table.init_rl(kNodes, 4, escape);
    const auto decode = [&](uint8_t bits) {
      BitInStream in(&bits, 1);
      return table.get_vlc_code(in);
    };
    EXPECT_EQ(decode(0b00000000), code(0, 1));
    EXPECT_EQ(decode(0b01000000), code(0, -1));
    EXPECT_EQ(decode(0b10100000), code(0x82, -3));
    EXPECT_EQ(decode(0b11100000), RL_INVALID);
    for (int bits = 0; bits < 4; ++bits) EXPECT_EQ(decode(0b11000000 | bits << 3), escapes[bits]) << escape << bits;
    EXPECT_EQ(table.max_level(2, 1), 3);
    EXPECT_EQ(table.max_run(-3, 1), 2);
    EXPECT_EQ(table.max_run(3, 0), 0);
  }
}

}  // namespace
