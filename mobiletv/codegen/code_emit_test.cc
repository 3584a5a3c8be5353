#include "mobiletv/codegen/code_emit.h"

#include <stdlib.h>

#include <algorithm>

#include "mobiletv/codegen/kernel_testing.h"

using namespace arm;

namespace {

template <typename T>
T get(const TestBlock& block, int offset) {
  T value;
  memcpy(&value, block.data() + offset, sizeof value);
  return value;
}

template <typename T>
void put(TestBlock& block, int offset, T value) {
  memcpy(block.data() + offset, &value, sizeof value);
}

// Reads words at 0 and 4 and writes results from 64 on.
void use_words(CodeContext*) {
  code_var<0> block, clip, a, b, x, y;
  code_clip_table(clip);
  ldr(a, block);
  ldr(b, block, 4);
  const auto restart = [&] {
    mov(x, a);
    mov(y, b);
  };
  int place = 64;
  const auto write = [&] {
    str(x, block, place);
    str(y, block, place + 4);
    place += 8;
  };
  restart(), code_abs(x), write();
  restart(), lsr(y, y, 1), code_clip_abs(x, y), write();
  restart(), code_swap(x, y), write();
  restart(), code_split(x, y), write();
  for (bool round : {false, true}) {
    code_var<0> ones;
    mov(ones, 0x01010101);
    restart(), code_avg32(x, y, ones, round), write();
  }
  restart(), code_clipu8(clip, x, x, -22), asr(y, y, 23), code_clipu8(clip, y, y, 1), write();
}

TEST(CodeEmit, CalculatesOnWords) {
  on_each_processor([] {
    Kernel<void(uint8_t*)> kernel;
    kernel.code_build(use_words);
    for (uint32_t seed = 1; seed <= 20; ++seed) {
      TestBlock block(256, seed), expected(block);
      const int32_t a = get<int32_t>(block, 0), b = get<int32_t>(block, 4), limit = uint32_t(b) >> 1;
      uint32_t down = 0, up = 0;
      for (int i = 0; i < 32; i += 8) {
        const uint32_t sum = (uint32_t(a) >> i & 255) + (uint32_t(b) >> i & 255);
        down |= sum / 2 << i;
        up |= (sum + 1) / 2 << i;
      }
      const int32_t results[] = {abs(a),
                                 b,
                                 std::clamp(a, -limit, limit),
                                 limit,
                                 b,
                                 a,
                                 int32_t(uint32_t(a) + b),
                                 int32_t(uint32_t(a) - b),
                                 int32_t(down),
                                 b,
                                 int32_t(up),
                                 b,
                                 std::clamp(a >> 22, 0, 255),
                                 std::clamp((b >> 23) * 2, 0, 255)};
      memcpy(expected.data() + 64, results, sizeof results);
      run_checked(kernel, block.data());
      EXPECT_TRUE(block.same_as(expected)) << "seed " << seed;
    }
  });
}

// Copies parts of the block's start in each size that memory is read in, then four bytes with several spacings.
void copy_sizes(CodeContext*) {
  code_var<0> block, x;
  constexpr int kSizes[] = {1, -1, 2, -2, 4};
  for (int i = 0; i < 5; ++i) {
    code_ldr_size(x, block, 4 * i, kSizes[i]);
    str(x, block, 64 + 4 * i);
  }
  code_var<0> a, b, c, d;
  for (int step : {1, 3, -4}) {
    code_reg bytes[] = {a, b, c, d};
    for (int i = 0; i < 4; ++i) ldrb(bytes[i], block, i);
    code_str8x4(a, b, c, d, block, 128 + 16 * step, step, 4);
  }
}

TEST(CodeEmit, ReadsAndWritesSizes) {
  on_each_processor([] {
    Kernel<void(uint8_t*)> kernel;
    kernel.code_build(copy_sizes);
    TestBlock block(256), expected(block);
    run_checked(kernel, block.data());
    put<int32_t>(expected, 64, get<uint8_t>(expected, 0));
    put<int32_t>(expected, 68, get<int8_t>(expected, 4));
    put<int32_t>(expected, 72, get<uint16_t>(expected, 8));
    put<int32_t>(expected, 76, get<int16_t>(expected, 12));
    put<int32_t>(expected, 80, get<int32_t>(expected, 16));
    for (int step : {1, 3, -4}) {
      for (int i = 0; i < 4; ++i) put(expected, 128 + 16 * step + i * step, get<uint8_t>(expected, i));
    }
    EXPECT_TRUE(block.same_as(expected));
  });
}

// Transposes the rows at 0 as elements of one or two bytes.
void transpose(CodeContext*, int size) {
  code_var<0> block;
  code_m128 r[8];
  const code_quad rows[] = {r[0], r[1], r[2], r[3], r[4], r[5], r[6], r[7]};
  for (int i = 0; i < 8; ++i) vld(r[i], block, 16 * i);
  size == 1 ? code_transpose_8x8(rows) : code_transpose_16x8(rows);
  for (int i = 0; i < 8; ++i) vst(r[i], block, 16 * i);
  code_split(r[0], r[1]);
  code_mask_select(r[2], r[3], r[4], r[5]);
  for (int i = 0; i < 3; ++i) vst(r[i], block, 128 + 16 * i);
}

TEST(CodeEmit, TransposesAndSelectsQuads) {
  on_each_processor([] {
    if (!(code_cpu_caps & CPU_NEON)) return;
    for (int size : {1, 2}) {
      Kernel<void(uint8_t*)> kernel;
      kernel.code_build(transpose, size);
      TestBlock block(256), expected(block);
      run_checked(kernel, block.data());
      for (int half = 0; half < 16; half += 8 * size) {
        for (int y = 0; y < 8; ++y) {
          for (int x = 0; x < 8; ++x) {
            memcpy(expected.data() + 16 * y + half * (size == 1) + x * size,
                   TestBlock(256).data() + 16 * x + half * (size == 1) + y * size, size);
          }
        }
      }
      for (int i = 0; i < 8; ++i) {
        const auto a = get<int16_t>(expected, 2 * i), b = get<int16_t>(expected, 16 + 2 * i);
        put<int16_t>(expected, 128 + 2 * i, std::clamp(a + b, -32768, 32767));
        put<int16_t>(expected, 144 + 2 * i, std::clamp(a - b, -32768, 32767));
        const auto c = get<int16_t>(expected, 48 + 2 * i), d = get<int16_t>(expected, 64 + 2 * i);
        const auto mask = get<int16_t>(expected, 80 + 2 * i);
        put<int16_t>(expected, 160 + 2 * i, (c & ~mask) | (d & mask));
      }
      EXPECT_TRUE(block.same_as(expected)) << size;
    }
  });
}

}  // namespace
