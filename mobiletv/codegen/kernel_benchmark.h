#pragma once

#include <stdio.h>

#include <algorithm>
#include <chrono>

// An emulator is slow at some instructions that are quick on a processor, NEON's above all. With `qemu-arm -singlestep`
// it takes about the same time for each, so that times follow the number of instructions.

// For benchmarks: the time of one call in nanoseconds, the least of many short measurements.
template <typename Call>
double measure_call(Call call) {
  using Clock = std::chrono::steady_clock;
  constexpr int kCalls = 200;
  double least = 1e9;
  for (int round = 0; round < 50; ++round) {
    const auto start = Clock::now();
    for (int i = 0; i < kCalls; ++i) {
      call();
      asm volatile("" ::: "memory");  // every call counts, even if it does what the last one did
    }
    least = std::min(least, std::chrono::duration<double, std::nano>(Clock::now() - start).count() / kCalls);
  }
  return least;
}

// Prints the time of a generated kernel beside that of a plain loop that does the same.
template <typename Kernel, typename Plain>
void compare_speed(const char* name, Kernel kernel, Plain plain) {
  const double generated = measure_call(kernel), looped = measure_call(plain);
  printf("%-40s %8.0f ns, plain loop %8.0f ns, %.1f times as fast\n", name, generated, looped, looped / generated);
}
