/*
 * Tests the pool, also on a platform that refuses threads. For that the program defines its own
 * pthread_create, which passes calls on to the real one while `g_threads_left` is positive.
 * Results are read after the pool's destructor has joined the workers, so they need no further
 * waiting.
 */
#include "thread/thread_pool.h"

#include <dlfcn.h>
#include <errno.h>
#include <gmock/gmock.h>

#include <atomic>
#include <string>

// How many more threads the platform starts in this program.
std::atomic<int> g_threads_left{1000};

extern "C" int pthread_create(pthread_t* thread, const pthread_attr_t* attributes, void* (*entry)(void*),
                              void* argument) noexcept {
  // The count falls on refused calls too and may go below zero. With 2 left, the first two calls
  // succeed and the third gets EAGAIN.
  if (g_threads_left-- <= 0) return EAGAIN;
  // RTLD_NEXT skips this definition and finds the one in the system library.
  static const auto real = reinterpret_cast<decltype(&pthread_create)>(dlsym(RTLD_NEXT, "pthread_create"));
  return real(thread, attributes, entry, argument);
}

namespace {

struct Work {
  void Count() { ++runs; }
  // Adds from inside a running closure, possibly while the destructor already waits; that work
  // must run as well.
  void CountAndAdd(ThreadPool* pool) {
    ++runs;
    pool->Add(NewCallback(this, &Work::Count));
  }
  // Only for one worker.
  void Note(const std::string& name) { notes.push_back(name); }
  void NoteThreadName() {
    char name[16];
    pthread_getname_np(pthread_self(), name, sizeof name);
    notes.push_back(name);
  }

  std::atomic<int> runs{0};
  std::vector<std::string> notes;
};

TEST(ThreadPoolTest, RunsAllWorkBeforeItEnds) {
  // The third case starts no worker, so the destructor runs everything on this thread; in the
  // last, 0 workers count as one.
  const struct {
    int workers;
    int workers_that_start;
  } cases[] = {{4, 4}, {4, 2}, {4, 0}, {0, 1}};
  for (const auto& c : cases) {
    Work work;
    {
      // Limits only StartWorkers; the full allowance is back before work is added.
      g_threads_left = c.workers_that_start;
      ThreadPool pool(c.workers);
      pool.StartWorkers();
      g_threads_left = 1000;
      for (int i = 0; i < 900; ++i) pool.Add(NewCallback(&work, &Work::Count));
      for (int i = 0; i < 100; ++i) pool.Add(NewCallback(&work, &Work::CountAndAdd, &pool));
    }
    // 900 closures count once and 100 count twice, through the one they add: 900 + 200 = 1100.
    EXPECT_EQ(work.runs, 1100) << c.workers_that_start << " workers";
  }
}

TEST(ThreadPoolTest, OneWorkerKeepsTheOrder) {
  Work work;
  std::vector<std::string> names;
  {
    ThreadPool pool(1);
    pool.SetNamePrefix("tiles");
    pool.StartWorkers();
    for (int i = 0; i < 100; ++i) {
      names.push_back("closure number " + std::to_string(i));
      pool.Add(NewCallback(&work, &Work::Note, names.back()));
    }
    // Added last, so with a single worker its note is the last one, and is removed before the
    // order is compared.
    pool.Add(NewCallback(&work, &Work::NoteThreadName));
  }
  EXPECT_THAT(work.notes.back(), testing::StartsWith("tiles/"));
  work.notes.pop_back();
  EXPECT_EQ(work.notes, names);
}

TEST(ThreadPoolTest, DropsTheWorkOfAPoolThatWasNeverStarted) {
  Work work;
  // The temporary pool is destroyed at the end of this statement, with the closure still queued.
  ThreadPool(2).Add(NewCallback(&work, &Work::Count));  // the address sanitizer sees whether the closure is freed
  EXPECT_EQ(work.runs, 0);
}

TEST(ThreadPoolDeathTest, RefusesWrongUse) {
  EXPECT_EXIT(ThreadPool(-1), testing::KilledBySignal(SIGABRT), "Check failed: num_threads > 0 ");
  Work work;
  EXPECT_EXIT(NewCallback(&work, &Work::Count)->CheckIsRepeatable(), testing::KilledBySignal(SIGABRT),
              "A Closure made with NewCallback\\(\\) is not a repeatable callback!");
}

}  // namespace
