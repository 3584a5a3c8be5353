#pragma once

#include <hardware/hardware.h>

#include <chrono>
#include <condition_variable>
#include <functional>
#include <map>
#include <mutex>
#include <string>

// What the scripted hardware modules share.
namespace platform {

// Fills in a module and registers it for hw_get_module. `open` gives its device of that name, or null.
struct Module {
  using Open = hw_device_t* (*)(const std::string& name);
  Module(const char* id, hw_module_t* module, Open open);
};

// The common part of a device that closes well.
hw_device_t MakeDevice();

// A module's own thread, on which its callbacks come: it does jobs after their delays, in order. Any thread may Post;
// the others come from outside.
class ModuleThread {
 public:
  void Begin();  // before the thread is made
  void Run();    // its body
  void Post(int delay_ms, std::function<void()> job);
  // Drops what is waiting. No job runs when this returns.
  void Clear();
  void End();  // returns when Run has

 private:
  using Clock = std::chrono::steady_clock;

  std::mutex mutex_;
  std::condition_variable changed_;
  std::multimap<Clock::time_point, std::function<void()>> jobs_;
  bool running_ = false, working_ = false, ending_ = false;
};

}  // namespace platform
