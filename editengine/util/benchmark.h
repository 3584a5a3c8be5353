#pragma once

#include <stdio.h>
#include <stdlib.h>
#include <sys/wait.h>
#include <unistd.h>

#include <algorithm>
#include <chrono>
#include <functional>
#include <vector>

// The frame of the programs that measure image stages. A program is a table of rows:
//
//   int main() {
//     return RunBenchmark({{"vignette", [] {
//                             ... make the images ...
//                             return MegapixelsPerSecond(12, [&] { CHECK(vignette(...) == 0); });
//                           }}});
//   }

// Repeats the work for about a second and gives the speed of the quickest run.
template <class Work>
double MegapixelsPerSecond(double megapixels, const Work& work) {
  using Clock = std::chrono::steady_clock;
  const auto end = Clock::now() + std::chrono::seconds(1);
  double best = 0;
  for (auto start = Clock::now(); start < end;) {
    work();
    const auto now = Clock::now();
    best = std::max(best, megapixels / std::chrono::duration<double>(now - start).count());
    start = now;
  }
  return best;
}

struct BenchmarkRow {
  const char* name;
  std::function<double()> measure;  // megapixels a second
};

// Prints the speed of each row with 1 and with 8 pipeline workers. A process keeps its number of workers, so each
// measurement has its own.
inline int RunBenchmark(const std::vector<BenchmarkRow>& rows) {
  printf("%-48s %12s %12s\n", "megapixels a second", "1 worker", "8 workers");
  for (const BenchmarkRow& row : rows) {
    printf("%-48s", row.name);
    for (const char* workers : {"1", "8"}) {
      fflush(stdout);
      const pid_t child = fork();
      if (child == 0) {
        setenv("HL_NUM_THREADS", workers, 1);
        printf(" %12.0f", row.measure());
        fflush(stdout);
        _exit(0);
      }
      int status = -1;
      if (child < 0 || waitpid(child, &status, 0) != child || status != 0) {
        printf("\n%s failed\n", row.name);
        return 1;
      }
    }
    printf("\n");
  }
  return 0;
}
