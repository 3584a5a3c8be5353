#include "base/mutex.h"

#include <gtest/gtest.h>

#include <thread>
#include <vector>

namespace {

constexpr int kThreads = 8;

void RunOnAllThreads(void (*work)()) {
  std::vector<std::thread> threads;
  for (int i = 0; i < kThreads; ++i) threads.emplace_back(work);
  for (std::thread& thread : threads) thread.join();
}

TEST(LocksTest, GuardPlainDataFromTheirFirstUseOn) {
  static constinit Mutex mutex;
  static constinit CondVar changed;
  static RWMutex rw_mutex;
  static int arrived, left, right;
  RunOnAllThreads([] {
    {
      MutexLock lock(&mutex);
      ++arrived;
      changed.SignalAll();
      while (arrived < kThreads) changed.Wait(&mutex);
    }
    for (int i = 0; i < 1000; ++i) {
      {
        WriterMutexLock lock(&rw_mutex);
        ++left;
        ++right;
      }
      ReaderMutexLock lock(&rw_mutex);
      EXPECT_EQ(left, right);
    }
  });
  EXPECT_EQ(left, kThreads * 1000);
}

TEST(LocksDeathTest, ALockMustBeFreeAtItsEnd) {
  EXPECT_EXIT(
      {
        Mutex mutex;
        mutex.Lock();
      },
      testing::KilledBySignal(SIGABRT), "Check failed: 0 == pthread_mutex_destroy\\(&pthread_mutex_\\) ");
}

}  // namespace
