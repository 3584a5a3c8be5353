#include "platform/testing/hardware/scripted_modem.h"

#include <poll.h>
#include <unistd.h>

namespace platform {

ScriptedModem::ScriptedModem(const Handset& handset, const std::string& path,
                             std::map<std::string, std::string> answers)
    : line_(handset.MakeTerminal(path)), answers_(std::move(answers)), thread_([this] { Run(); }) {}

ScriptedModem::~ScriptedModem() {
  running_ = false;
  thread_.join();
  close(line_);
}

void ScriptedModem::Answer(const std::string& command, const std::string& answer) {
  std::lock_guard<std::mutex> lock(mutex_);
  answers_[command] = answer;
}

std::vector<std::string> ScriptedModem::Commands() const {
  std::lock_guard<std::mutex> lock(mutex_);
  return commands_;
}

void ScriptedModem::Run() {
  std::string command;
  while (running_) {
    pollfd wait = {line_, POLLIN, 0};
    char byte;
    if (poll(&wait, 1, 20) <= 0) continue;
    if (read(line_, &byte, 1) != 1) {
      usleep(10'000);  // nobody has the other end open
      continue;
    }
    if (byte != '\r') {
      command += byte;
      continue;
    }
    std::string answer = "\r\nOK\r\n";
    {
      std::lock_guard<std::mutex> lock(mutex_);
      commands_.push_back(command);
      if (const auto found = answers_.find(command); found != answers_.end()) answer = found->second;
    }
    command.clear();
    for (char part : answer) {
      if (write(line_, &part, 1) != 1) break;
    }
  }
}

}  // namespace platform
