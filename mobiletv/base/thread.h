#pragma once

#include <pthread.h>

// A thread that calls one function. Its owner starts, joins and destroys it.
class Thread {
 public:
  using Entry = void* (*)(void* argument);

  Thread() = default;
  ~Thread() { join(); }
  Thread(const Thread&) = delete;
  Thread& operator=(const Thread&) = delete;

  // Joins the thread that this object started before. 0, or an error number when no thread could be made.
  int start(Entry entry, void* argument);
  // Waits for the end of the function and returns its result; null when no thread was started.
  void* join();

 private:
  static void* default_thread_routine(void* thread);

  pthread_t id_ = 0;
  Entry entry_ = nullptr;
  void* argument_ = nullptr;
};
