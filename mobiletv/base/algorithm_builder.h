#pragma once

#include <stddef.h>
#include <stdint.h>

// Lookup tables that signal processing indexes directly; generated kernels hold the addresses of some. They are
// computed by the compiler, so they are there before anything runs.
struct AlgorithmBuilder {
  enum Crc { CRC_8_ATM, CRC_16_ANSI, CRC_16_CCITT, CRC_32_IEEE, CRC_32_REFLECTED, CRC_COUNT };

  uint8_t log2[256] = {};         // rounded down; 0 for 0
  uint8_t reverse[256] = {};      // the bits in reverse order
  uint8_t hamming84[256] = {};    // the value of a code with at most one wrong bit, else 15
  uint32_t reciprocal[256] = {};  // 2^32 / i, rounded down, plus 1
  uint8_t clip[1024 + 256 + 1024] = {};
  // crc = crc_table[kind][(crc ^ byte) & 0xFF] ^ (crc >> 8). All but the reflected one work with swapped bytes.
  uint32_t crc_table[CRC_COUNT][256] = {};

  // clip_table()[i] is i limited to 0..255, for i from -1024 to 1279.
  const uint8_t* clip_table() const { return clip + 1024; }

  uint32_t crc(Crc kind, uint32_t crc, const void* data, int size) const {
    for (auto* byte = static_cast<const uint8_t*>(data); size > 0; ++byte, --size) {
      crc = crc_table[kind][(crc ^ *byte) & 0xFF] ^ crc >> 8;
    }
    return crc;
  }

  constexpr AlgorithmBuilder() {
    constexpr uint8_t kHamming44[15] = {0x15, 0x02, 0x49, 0x5E, 0x64, 0x73, 0x38, 0x2F,
                                        0xD0, 0xC7, 0x8C, 0x9B, 0xA1, 0xB6, 0xFD};
    constexpr struct {
      int bits;
      uint32_t polynomial;
    } kCrcs[CRC_COUNT] = {{8, 0x07}, {16, 0x8005}, {16, 0x1021}, {32, 0x04C11DB7}, {32, 0xEDB88320}};

    for (int i = 0; i < 256; ++i) {
      log2[i] = i < 2 ? 0 : log2[i / 2] + 1;
      reverse[i] = reverse[i / 2] / 2 | (i & 1) << 7;
      hamming84[i] = 15;
      reciprocal[i] = i == 0 ? 0 : 0xFFFFFFFF / i + 1;
      clip[1024 + i] = i;
      for (int kind = 0; kind < CRC_COUNT; ++kind) {
        const auto [bits, polynomial] = kCrcs[kind];
        uint32_t crc = kind == CRC_32_REFLECTED ? i : uint32_t(i) << 24;
        for (int bit = 0; bit < 8; ++bit) {
          crc = kind == CRC_32_REFLECTED ? crc >> 1 ^ (crc & 1 ? polynomial : 0)
                                         : crc << 1 ^ (crc >> 31 ? polynomial << (32 - bits) : 0);
        }
        crc_table[kind][i] = kind == CRC_32_REFLECTED ? crc : __builtin_bswap32(crc);
      }
    }
    for (int value = 0; value < 15; ++value) {
      hamming84[kHamming44[value]] = value;
      for (int bit = 0; bit < 8; ++bit) hamming84[kHamming44[value] ^ 1 << bit] = value;
    }
    for (int i = 0; i < 1024; ++i) clip[1280 + i] = 255;
  }
};

// The kernels' constants count on this layout.
static_assert(offsetof(AlgorithmBuilder, reciprocal) == 768 && offsetof(AlgorithmBuilder, clip) == 1792 &&
              offsetof(AlgorithmBuilder, crc_table) == 4096);

extern const AlgorithmBuilder algorithm_builder;
