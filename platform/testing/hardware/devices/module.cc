/*
 * Keeps the registry behind hw_get_module and the thread on which scripted modules call back.
 * Modules share one set of methods, whose open goes to the function registered under the module's
 * id. ModuleThread sorts its jobs by due time under one mutex; one condition variable tells of new
 * jobs, finished jobs and the end.
 */
#include "platform/testing/hardware/devices/module.h"

#include <dlfcn.h>
#include <errno.h>

#include <string>

#include "platform/testing/hardware/devices/script.h"

namespace platform {
namespace {

struct Entry {
  hw_module_t* module;
  Module::Open open;
};

std::map<std::string, Entry>& Modules() {
  static auto* modules = new std::map<std::string, Entry>;
  return *modules;
}

hw_module_methods_t methods = {[](const hw_module_t* module, const char* name, hw_device_t** device) {
  *device = Modules()[module->id].open(name);
  return *device ? 0 : -ENODEV;
}};

}  // namespace

Module::Module(const char* id, hw_module_t* module, Open open) {
  module->id = id;
  module->methods = &methods;
  Modules()[id] = {module, open};
}

hw_device_t MakeDevice() {
  hw_device_t device = {};
  device.close = [](hw_device_t*) { return 0; };
  return device;
}

void ModuleThread::Begin() {
  std::lock_guard<std::mutex> lock(mutex_);
  running_ = true;
}

void ModuleThread::Run() {
  std::unique_lock<std::mutex> lock(mutex_);
  while (!ending_) {
    if (jobs_.empty()) {
      changed_.wait(lock);
    } else if (const auto first = jobs_.begin(); first->first > Clock::now()) {
      // Waits on a copy of the time, since Clear may erase the job while the lock is given up.
      changed_.wait_until(lock, Clock::time_point(first->first));
    } else {
      const std::function<void()> job = std::move(first->second);
      jobs_.erase(first);
      // The job runs without the lock so that it may Post; working_ tells Clear that it is still
      // under way.
      working_ = true;
      lock.unlock();
      job();
      lock.lock();
      working_ = false;
      changed_.notify_all();
    }
  }
  jobs_.clear();
  // Back to the first state, so that Begin and Run may follow again.
  running_ = ending_ = false;
  changed_.notify_all();
}

void ModuleThread::Post(int delay_ms, std::function<void()> job) {
  std::lock_guard<std::mutex> lock(mutex_);
  jobs_.emplace(Clock::now() + std::chrono::milliseconds(delay_ms), std::move(job));
  changed_.notify_all();
}

void ModuleThread::Clear() {
  std::unique_lock<std::mutex> lock(mutex_);
  jobs_.clear();
  // A job that called this would wait for itself for ever.
  changed_.wait(lock, [this] { return !working_; });
  jobs_.clear();  // the last one may have posted the next
}

void ModuleThread::End() {
  Clear();
  std::unique_lock<std::mutex> lock(mutex_);
  // Without a Begin there is no Run to wait for.
  if (!running_) return;
  ending_ = true;
  changed_.notify_all();
  changed_.wait(lock, [this] { return !running_; });
}

}  // namespace platform

int hw_get_module(const char* id, const hw_module_t** module) {
  const auto found = platform::Modules().find(id);
  if (found == platform::Modules().end() || !platform::IsPresent(id)) return -ENOENT;
  // The handle of the program itself, so symbols sought through dso are looked up there.
  found->second.module->dso = dlopen(nullptr, RTLD_NOW);
  *module = found->second.module;
  return 0;
}
