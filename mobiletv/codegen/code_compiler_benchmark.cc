// How fast generated code is, and how long it takes to make.

#include "mobiletv/codegen/code_compiler.h"
#include "mobiletv/codegen/code_emit.h"
#include "mobiletv/codegen/cpu_caps.h"
#include "mobiletv/codegen/kernel_benchmark.h"

using namespace arm;

namespace {

using AverageKernel = Kernel<void(uint8_t* dst, const uint8_t* src, int rows)>;
constexpr int kWidth = 16, kRows = 16;

// dst[i] = average of dst[i] and src[i], rounded up.
void average(CodeContext*) {
  code_var<0> dst, src, h, ones, a, b;
  code_distinct_pointers();
  if (code_cpu_caps & CPU_NEON) {
    code_m128 x, y;
    repeat(h, 1, NE, [&] {
      vld(x, dst);
      vld(y, src);
      vrhadd(U8, x, x, y);
      vst(x, dst);
      add(dst, dst, kWidth);
      add(src, src, kWidth);
    });
    return;
  }
  mov(ones, 0x01010101);
  repeat(h, 1, NE, [&] {
    for (int i = 0; i < kWidth; i += 4) {
      ldr(a, dst, i);
      ldr(b, src, i);
      code_avg32(a, b, ones, true);
      str(a, dst, i);
    }
    add(dst, dst, kWidth);
    add(src, src, kWidth);
  });
}

__attribute__((noinline)) void average_plainly(uint8_t* dst, const uint8_t* src, int h) {
  for (int i = 0; i < kWidth * h; ++i) dst[i] = (dst[i] + src[i] + 1) >> 1;
}

}  // namespace

int main() {
  alignas(16) static uint8_t dst[kWidth * kRows], src[kWidth * kRows];
  for (uint32_t caps : {0u, code_cpu_caps}) {
    code_cpu_caps = caps;
    AverageKernel kernel;
    kernel.code_build(average);
    char name[40];
    snprintf(name, sizeof name, "average, capabilities %u", caps);
    compare_speed(
        name, [&] { kernel(dst, src, kRows); }, [] { average_plainly(dst, src, kRows); });
  }
  AverageKernel kernel;
  printf("built in %.0f microseconds\n", measure_call([&] { kernel.code_build(average); }) / 1000);
}
