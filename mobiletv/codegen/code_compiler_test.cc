#include "mobiletv/codegen/code_compiler.h"

#include <algorithm>

#include "mobiletv/base/pool.h"
#include "mobiletv/codegen/code_emit.h"
#include "mobiletv/codegen/kernel_testing.h"

using namespace arm;

namespace {

// dst[i] = clamp(dst[i] + src[i]) for `width` samples of each of h rows; src holds 16-bit residuals.
void add_residual(CodeContext*, int width, int stride) {
  code_var<0> dst, src, h;
  code_var<0> clip, d, s;
  code_clip_table(clip);
  repeat(h, 1, NE, [&] {
    for (int x = 0; x < width; ++x) {
      ldrb(d, dst, x);
      ldrsh(s, src, 2 * x);
      add(d, d, s);
      code_clipu8(clip, d, d, 0);
      strb(d, dst, x);
    }
    add(dst, dst, stride);
    add(src, src, 2 * width);
  });
}

void add_residual_neon(CodeContext*, int stride) {
  code_var<0> dst, src, h;
  code_m128 d, s;
  repeat(h, 1, NE, [&] {
    vld64(d, dst);
    vld(s, src);
    vshll(U8, d, d, 1);
    vshl(I16, s, s, 1);
    vadd(I16, d, d, s);
    vqrshrun(S16, d, d, 1);
    vst64(d, dst);
    add(dst, dst, stride);
    add(src, src, 16);
  });
}

void add_plainly(uint8_t* dst, const uint8_t* src, int width, int stride, int h) {
  for (int y = 0; y < h; ++y) {
    for (int x = 0; x < width; ++x) {
      int16_t residual;
      memcpy(&residual, src + 2 * (y * width + x), 2);
      dst[y * stride + x] = std::clamp(dst[y * stride + x] + residual, 0, 255);
    }
  }
}

TEST(CodeCompiler, AddsResiduals) {
  on_each_processor([] {
    Kernel<void(uint8_t * dst, const uint8_t* src, int rows)> kernel;
    if (code_cpu_caps & CPU_NEON) {
      kernel.code_build(add_residual_neon, 32);
    } else {
      kernel.code_build(add_residual, 8, 32);
    }
    for (int offset : {0, 1, 2, 3}) {
      TestBlock picture(32 * 12, 1), expected(picture), residual(256, 2);
      for (size_t i = 1; i < residual.size(); i += 2) residual.data()[i] = residual.data()[i] & 1 ? 0xFF : 0;
      run_checked(kernel, picture.data() + 64 + offset, residual.data(), 8);
      add_plainly(expected.data() + 64 + offset, residual.data(), 8, 32, 8);
      EXPECT_TRUE(picture.same_as(expected));
    }
  });
}

using LookUpKernel = Kernel<void(uint32_t* dst, int, int, int, int, int, int, int, int, int)>;
static_assert(!std::is_invocable_v<Kernel<void(uint8_t* dst, int stride)>, uint8_t*, uint8_t*>,
              "an address is no stride");

// dst[i] = a table's entry for argument i, of which four are in registers.
void look_up_arguments(CodeContext*) {
  static const uint32_t kTable[] = {100, 101, 102, 103, 104, 105, 106, 107, 108, 109};
  code_var<0> dst, registers[3], table;
  address(table, code_data(kTable, sizeof kTable));
  for (int i = 0; i < 9; ++i) {
    code_var<0> index;
    i < 3 ? mov(index, registers[i]) : argument(index, i + 1);
    ldr(index, table, index).lsl(2);
    str(index, dst, 4 * i);
  }
}

TEST(CodeCompiler, FindsArgumentsAndData) {
  on_each_processor([] {
    LookUpKernel kernel;
    kernel.code_build(look_up_arguments);
    uint32_t results[9];
    run_checked(kernel, results, 9, 8, 7, 6, 5, 4, 3, 2, 1);
    for (int i = 0; i < 9; ++i) EXPECT_EQ(109u - i, results[i]) << i;
  });
}

TEST(CodeCompiler, KeepsItsCodeWhenThePoolIsExhausted) {
  LookUpKernel kernel;
  kernel.code_build(look_up_arguments);
  const auto build_endless = [&] {
    kernel.code_build(+[](CodeContext*) {
      code_var<0> x;
      for (;;) add(x, x, 1);
    });
  };
  EXPECT_FALSE(pool_guarded(build_endless));
  uint32_t results[9];
  kernel(results, 0, 1, 2, 3, 4, 5, 6, 7, 8);
  EXPECT_EQ(108u, results[8]);

  kernel.code_build(+[](CodeContext*) {});
  EXPECT_EQ(0xE1A0F00E, *static_cast<uint32_t*>(kernel.entry)) << "not only a return";
}

}  // namespace
