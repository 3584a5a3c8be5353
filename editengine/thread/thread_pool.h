#pragma once

#include <pthread.h>

#include <deque>
#include <memory>
#include <string>
#include <vector>

#include "base/callback.h"
#include "base/mutex.h"

// A thread pool: worker threads that run closures in the order in which they were added. Make it, start it, add work
// from any thread (also from work that is running), and destroy it: the destructor returns when all work is done.
class ThreadPool {
 public:
  // 0 means one worker; a negative number ends the process.
  explicit ThreadPool(int num_threads);
  // Runs what is queued, then ends the workers. Work of a pool that was never started is dropped.
  ~ThreadPool();
  ThreadPool(const ThreadPool&) = delete;
  ThreadPool& operator=(const ThreadPool&) = delete;

  // The workers are named "prefix/thread id", cut to 15 characters. Before StartWorkers; without a prefix they keep the
  // name of the thread that starts them.
  void SetNamePrefix(const std::string& prefix) { name_prefix_ = prefix; }

  // When the platform refuses threads, those that did start do all the work; without any, the destructor does it.
  void StartWorkers();

  // Takes a closure that deletes itself after its run, such as NewCallback makes.
  void Add(Closure* closure);

 private:
  static void* WorkerEntry(void* pool);
  void NameWorker() const;
  void RunQueue();

  const int num_threads_;
  std::string name_prefix_;
  bool started_ = false;
  std::vector<pthread_t> workers_;

  Mutex mutex_;
  CondVar changed_;                             // work was added, or the pool stops
  std::deque<std::unique_ptr<Closure>> queue_;  // under mutex_
  bool stopping_ = false;                       // under mutex_
};
