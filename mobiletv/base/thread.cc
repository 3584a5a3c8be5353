#include "mobiletv/base/thread.h"

#include <utility>

int Thread::start(Entry entry, void* argument) {
  join();
  entry_ = entry;
  argument_ = argument;
  const int error = pthread_create(&id_, nullptr, default_thread_routine, this);
  if (error != 0) id_ = 0;
  return error;
}

void* Thread::join() {
  void* result = nullptr;
  if (id_ != 0) pthread_join(std::exchange(id_, 0), &result);
  return result;
}

void* Thread::default_thread_routine(void* thread) {
  auto* started = static_cast<Thread*>(thread);
  return started->entry_(started->argument_);
}
