#pragma once

#include <stdint.h>

// What the processor can do. Generators choose their variant by it. Set once while the library loads and only read
// afterwards; tests set it to build the variants of lesser processors.
constexpr uint32_t CPU_ARMV5TE = 1;  // multiplies of 16-bit halves
constexpr uint32_t CPU_ARMV6 = 2;    // media instructions on bytes and halves of a word
constexpr uint32_t CPU_NEON = 32;
extern uint32_t code_cpu_caps;

// Tries each capability that the system announces with a kernel of its own, and logs the result. Installs no signal
// handler: the Java machine of this process lives on its own.
uint32_t detect_cpu_caps();
