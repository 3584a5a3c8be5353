#include "mobiletv/shell/gui.h"

#include <utility>

#include "mobiletv/base/jni_cache.h"
#include "mobiletv/base/pool.h"

// Never destroyed: Java's threads may still call while the process ends.
Gui& gui = *new Gui;

void Gui::open(MainFrame* new_frame) {
  frame = new_frame;
  loop_thread_ = std::this_thread::get_id();
  const std::lock_guard lock(mutex_);
  state_ = RUNNING;
  changed_.notify_all();
}

void Gui::close() {
  frame = nullptr;
  const std::lock_guard lock(mutex_);
  state_ = ENDED;
  pending_job_ = nullptr;
  changed_.notify_all();
}

int Gui::wait_ready() {
  std::unique_lock lock(mutex_);
  changed_.wait(lock, [this] { return state_ != NOT_STARTED; });
  return state_ == RUNNING ? 0 : -1;
}

int Gui::run_job(NativeJob& job) {
  if (on_loop_thread()) return run_now(job);
  PendingJob pending = {&job};
  std::unique_lock lock(mutex_);
  changed_.wait(lock, [this] { return state_ != RUNNING || !pending_job_; });
  if (state_ != RUNNING) return -1;
  pending_job_ = &pending;
  changed_.wait(lock, [&] { return state_ != RUNNING || pending.done; });
  return pending.result;
}

void Gui::run_pending_job() {
  std::unique_lock lock(mutex_);
  PendingJob* const pending = std::exchange(pending_job_, nullptr);
  if (!pending) return;
  lock.unlock();
  const int result = run_now(*pending->job);
  lock.lock();
  pending->result = result;
  pending->done = true;
  changed_.notify_all();
}

int Gui::run_now(NativeJob& job) {
  int result = -1;
  if (frame) pool_guarded([&] { result = job.run(*frame); });
  return result;
}

JavaCall::JavaCall(JNIEnv* env) {
  ++gui.waiting_callers_;
  gui.interface_lock.lock();
  --gui.waiting_callers_;
  outer_env_ = std::exchange(android_env, env);
}

JavaCall::~JavaCall() {
  android_env = outer_env_;
  gui.interface_lock.unlock();
}
