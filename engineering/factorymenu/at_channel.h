#pragma once

#include <chrono>
#include <mutex>
#include <optional>
#include <string>

namespace factorymenu {

// A character device on which the modem takes AT commands. Any thread: the commands on one channel wait for each other.
class AtChannel {
 public:
  // A channel that cannot be opened refuses all commands.
  explicit AtChannel(const std::string& path);
  ~AtChannel();
  AtChannel(const AtChannel&) = delete;
  AtChannel& operator=(const AtChannel&) = delete;

  bool is_open() const { return fd_ >= 0; }

  // Sends a command and returns the lines of its answer, one behind the other without a separator. Nothing when the
  // modem refuses it, has not ended its answer after `seconds`, or answers with `size` bytes or more.
  std::optional<std::string> tel_send_at(const std::string& command, int seconds = 5, size_t size = 1024);

 private:
  using Time = std::chrono::steady_clock::time_point;

  // The next line with something in it, without its end.
  std::optional<std::string> read_at_line(Time deadline);
  bool Receive(Time deadline);
  void OpenAgainAfterRestart();

  std::mutex mutex_;
  const std::string path_;
  int fd_;
  std::string received_;  // and not read as lines yet
};

}  // namespace factorymenu
