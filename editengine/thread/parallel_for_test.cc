/*
 * Checks the parallel loop from several sides: each index runs once, nested and concurrent loops
 * finish, a failure keeps its status, and the environment sets the number of threads. Tests in
 * this process share the setting 3, made before any loop runs. The DeathTest suite needs a process
 * without a loop behind it: GoogleTest runs suites of that name first, and each case reports from
 * a child process through its exit code. New threads are counted with `g_threads_left`, which the
 * replaced pthread_create lowers.
 */
#include "thread/parallel_for.h"

#include <gtest/gtest.h>
#include <stdlib.h>
#include <string.h>
#include <sys/resource.h>
#include <unistd.h>

#include <atomic>
#include <mutex>
#include <set>
#include <thread>
#include <vector>

extern std::atomic<int> g_threads_left;  // thread_pool_test.cc

namespace {

// Before the first loop of this process.
const int kSet = setenv("HL_NUM_THREADS", "3", 1);

TEST(ParallelForTest, RunsEachIndexOnceAlsoInALoopWithinALoop) {
  constexpr int kOuter = 7, kInner = 1000;
  std::vector<int> runs(kOuter * kInner);
  std::mutex mutex;
  std::set<std::thread::id> threads;
  for (int repeat = 0; repeat < 20; ++repeat) {
    const int status = ParallelFor(3, kOuter, [&](int outer) {
      return ParallelFor(0, kInner, [&](int inner) {
        // Needs no lock, as each pair of indices has its own slot: outer 4 and inner 5 give (4 -
        // 3) * 1000 + 5 = 1005. An index that ran twice or not at all would spoil the final count
        // of 20.
        ++runs[(outer - 3) * kInner + inner];
        const std::lock_guard<std::mutex> lock(mutex);
        threads.insert(std::this_thread::get_id());
      });
    });
    EXPECT_EQ(status, 0);
  }
  EXPECT_EQ(runs, std::vector<int>(kOuter * kInner, 20));
  // Inner loops must share the threads of the outer one; threads of their own would add ids to the
  // set.
  EXPECT_LE(threads.size(), 3u);
}

TEST(ParallelForTest, RunsOnAllThreadsAtTheSameTime) {
  std::atomic<int> running{0};
  // Each call waits until three have begun. Run one after another, the first would give up after
  // 10,000 waits of a millisecond, about ten seconds, and return -1.
  const auto meet = [&](int) {
    ++running;
    for (int tries = 0; running < 3 && tries < 10'000; ++tries) usleep(1000);
    return running < 3 ? -1 : 0;
  };
  EXPECT_EQ(ParallelFor(0, 3, meet), 0);
}

TEST(ParallelForTest, ServesSeveralThreadsAtOnce) {
  std::vector<std::thread> threads;
  for (int i = 0; i < 4; ++i) {
    threads.emplace_back([] {
      std::vector<int> squares(500);
      ParallelFor(0, squares.size(), [&](int i) { squares[i] = i * i; });
      for (int i = 0; i < 500; ++i) EXPECT_EQ(squares[i], i * i);
    });
  }
  for (std::thread& thread : threads) thread.join();
}

TEST(ParallelForTest, RunsTheRestAfterAFailureAndReturnsItsStatus) {
  std::vector<int> runs(10);
  // Index 5 has normally returned -5 while 3 still sleeps, yet the loop must give -3. The counts
  // show that a failure doesn't stop the remaining indices.
  const auto task = [&](int i) {
    ++runs[i];
    if (i == 3) usleep(50'000);  // the last to finish
    return i == 3 || i == 5 ? -i : 0;
  };
  EXPECT_EQ(ParallelFor(0, 10, task), -3);
  EXPECT_EQ(runs, std::vector<int>(10, 1));
  EXPECT_EQ(ParallelFor(0, 0, task), 0);
}

// In a process of its own, which has not run a loop yet: how many threads the first one starts.
[[noreturn]] void ExitWithNumberOfNewThreads(const char* setting) {
  setenv("HL_NUM_THREADS", setting, 1);
  const int before = g_threads_left;
  ParallelFor(0, 100, [](int) {});
  // The caller works too, so the setting 5 starts four threads: 1000 - 996 = 4. _exit skips the
  // cleanup of the parent's state that the child has inherited.
  _exit(before - g_threads_left);
}

// In such a process, too: which of its name and priority a worker has from the background thread that starts it.
[[noreturn]] void ExitWithWhatAWorkerInherits() {
  setenv("HL_NUM_THREADS", "2", 1);
  const pid_t starter = gettid();
  setpriority(PRIO_PROCESS, starter, 10);
  char name[16] = "";
  // Stays -1 until a worker has reported; the starter's own call waits for that, so it can't
  // finish both indices alone.
  std::atomic<int> priority{-1};
  ParallelFor(0, 2, [&](int) {
    if (gettid() != starter) {
      pthread_getname_np(pthread_self(), name, sizeof name);
      priority = getpriority(PRIO_PROCESS, gettid());
    }
    while (priority < 0) usleep(1000);
  });
  // Linux threads inherit the nice value, here 10. A worker that asks for 0 gets it or stays at
  // 10, and the same request here gives the starter the same outcome, so the two differ only if
  // the worker never asked.
  setpriority(PRIO_PROCESS, starter, 0);  // without privileges the system refuses that to both
  const bool has_name = strncmp(name, "pipeline/", 9) != 0,
             has_priority = priority != getpriority(PRIO_PROCESS, starter);
  // 1 means an inherited name, 2 an inherited priority, 3 both.
  _exit(has_name + 2 * has_priority);
}

TEST(ParallelForDeathTest, WorkersHaveANameAndPriorityOfTheirOwn) {
  EXPECT_EXIT(ExitWithWhatAWorkerInherits(), testing::ExitedWithCode(0), "");
}

TEST(ParallelForDeathTest, TakesTheNumberOfThreadsFromTheEnvironment) {
  // With "0" and "many" the loop runs on the caller alone; 100 is capped at 64 threads, the caller
  // included.
  const struct {
    const char* setting;
    int new_threads;
  } cases[] = {{"0", 0}, {"many", 0}, {"5", 4}, {"100", 63}};
  for (const auto& c : cases) {
    EXPECT_EXIT(ExitWithNumberOfNewThreads(c.setting), testing::ExitedWithCode(c.new_threads), "") << c.setting;
  }
}

}  // namespace
