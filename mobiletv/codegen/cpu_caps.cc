#include "mobiletv/codegen/cpu_caps.h"

#include <stdio.h>
#include <stdlib.h>
#include <sys/auxv.h>

#include "mobiletv/base/debug_log.h"
#include "mobiletv/base/startup.h"
#include "mobiletv/codegen/code_arm.h"
#include "mobiletv/codegen/code_compiler.h"

using namespace arm;

namespace {

// What the system says of the processor.
uint32_t announced_caps() {
  const unsigned long features = getauxval(AT_HWCAP);
  const auto* platform = reinterpret_cast<const char*>(getauxval(AT_PLATFORM));  // "v7l"
  uint32_t caps = 0;
  if (features & HWCAP_ARM_EDSP) caps |= CPU_ARMV5TE;
  if (platform && atoi(platform + 1) >= 6) caps |= CPU_ARMV6;
  if (features & HWCAP_ARM_NEON) caps |= CPU_NEON;
  return caps;
}

constexpr uint32_t kBefore = 128, kExpected = 255;

struct CodeCpuDetect {
  // Makes 255 of the word 128 with an instruction that only processors with the capability have.
  static void do_detect(CodeContext*, uint32_t bit) {
    code_var<0> word, x;
    code_m128 q;
    switch (bit) {
      case CPU_ARMV5TE:
        mov(x, 17 << 16 | 15);
        smultb(x, x, x);
        str(x, word);
        break;
      case CPU_ARMV6:
        ldr(x, word);
        uqadd8(x, x, x);
        str(x, word);
        break;
      case CPU_NEON:
        vld32(q, word);
        vqadd(U8, q, q, q);
        vst32(q, word);
        break;
    }
  }
};

// The bit if a kernel that needs the capability does what it should, else 0.
uint32_t do_cpu_detect(uint32_t bit) {
  Kernel<void(uint32_t*)> kernel;
  kernel.code_build(CodeCpuDetect::do_detect, bit);
  uint32_t word = kBefore;
  kernel(&word);
  return word == kExpected ? bit : 0;
}

__attribute__((constructor(STARTUP_CPU))) void set_cpu_caps() { code_cpu_caps = detect_cpu_caps(); }

}  // namespace

uint32_t code_cpu_caps;

uint32_t detect_cpu_caps() {
  const uint32_t announced = announced_caps();
  uint32_t caps = 0;
  for (uint32_t bit : {CPU_ARMV5TE, CPU_ARMV6, CPU_NEON}) {
    if (announced & bit) caps |= do_cpu_detect(bit);
  }
  char text[48];
  snprintf(text, sizeof text, "detected CPU capacity = 0x%X\r\n", caps);
  debug_log << text;
  return caps;
}
