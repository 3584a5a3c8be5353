/*
 * Runs queued closures on a fixed number of threads. `Add` appends to a queue under the mutex and
 * wakes the workers, which take closures from its front. The destructor sets `stopping_`, wakes
 * everyone and joins; a worker leaves only when it finds the queue empty after that.
 */
#include "thread/thread_pool.h"

#include <stdio.h>
#include <unistd.h>

#include "base/log_message.h"

namespace {

int CheckedThreadCount(int num_threads) {
  if (num_threads == 0) num_threads = 1;
  CHECK(num_threads > 0);
  return num_threads;
}

}  // namespace

ThreadPool::ThreadPool(int num_threads) : num_threads_(CheckedThreadCount(num_threads)) {}

ThreadPool::~ThreadPool() {
  {
    MutexLock lock(&mutex_);
    stopping_ = true;
    changed_.SignalAll();
  }
  // The lock must be released by now: workers need it to take the remaining work and to see
  // `stopping_`.
  for (const pthread_t worker : workers_) pthread_join(worker, nullptr);
  if (started_) RunQueue();  // finds work only when no worker could be started
}

void ThreadPool::StartWorkers() {
  started_ = true;
  while (workers_.size() < static_cast<size_t>(num_threads_)) {
    pthread_t worker;
    if (pthread_create(&worker, nullptr, &WorkerEntry, this) != 0) {
      LOG(ERROR) << "Only " << workers_.size() << " of " << num_threads_ << " worker threads could be started.";
      return;
    }
    workers_.push_back(worker);
  }
}

void ThreadPool::Add(Closure* closure) {
  MutexLock lock(&mutex_);
  queue_.emplace_back(closure);
  changed_.SignalAll();
}

void* ThreadPool::WorkerEntry(void* pool) {
  static_cast<ThreadPool*>(pool)->NameWorker();
  static_cast<ThreadPool*>(pool)->RunQueue();
  return nullptr;
}

void ThreadPool::NameWorker() const {
  if (name_prefix_.empty()) return;
  char name[16];
  // A longer name is cut, not refused: "pipeline/1234567" has 16 characters and loses its last
  // digit. pthread_setname_np takes at most 15 and the final null.
  int rv = snprintf(name, sizeof name, "%s/%lld", name_prefix_.c_str(), static_cast<long long>(gettid()));
  CHECK(rv >= 0);
  rv = pthread_setname_np(pthread_self(), name);
  CHECK(rv == 0);
}

// Runs work until the pool stops and none is left.
void ThreadPool::RunQueue() {
  for (;;) {
    Closure* closure;
    {
      MutexLock lock(&mutex_);
      while (queue_.empty()) {
        if (stopping_) return;
        changed_.Wait(&mutex_);
      }
      // The closure deletes itself in Run, so the queue gives up ownership first.
      closure = queue_.front().release();
      queue_.pop_front();
    }
    // Runs outside the lock, so that work can call `Add` and other workers can go on.
    closure->Run();
  }
}
