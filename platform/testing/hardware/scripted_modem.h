#pragma once

#include <atomic>
#include <map>
#include <mutex>
#include <string>
#include <thread>
#include <vector>

#include "platform/testing/handset.h"

namespace platform {

// A modem behind a terminal of the simulated handset. It answers AT commands from a thread of its own, one byte in a
// write, as slow lines do, and remembers them.
class ScriptedModem {
 public:
  // The answers by command, as they go over the line; a command that is not among them gets "OK".
  ScriptedModem(const Handset& handset, const std::string& path, std::map<std::string, std::string> answers = {});
  ~ScriptedModem();

  void Answer(const std::string& command, const std::string& answer);
  std::vector<std::string> Commands() const;

 private:
  void Run();

  const int line_;
  mutable std::mutex mutex_;
  std::map<std::string, std::string> answers_;
  std::vector<std::string> commands_;
  std::atomic<bool> running_ = true;
  std::thread thread_;
};

}  // namespace platform
