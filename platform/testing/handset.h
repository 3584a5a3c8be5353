#pragma once

#include <sys/types.h>
#include <time.h>
#include <unistd.h>

#include <functional>
#include <string>
#include <string_view>
#include <vector>

namespace platform {

// A simulated handset for one test: a folder of its own stands for "/", for this process (DevicePath, properties, local
// sockets) and for the shipped programs that it starts. One at a time; its end kills the programs and removes the
// folder.
class Handset {
 public:
  Handset();
  ~Handset();
  Handset(const Handset&) = delete;
  Handset& operator=(const Handset&) = delete;

  // Files of the handset, by their absolute paths there. Write makes the folders on the way.
  std::string Path(const std::string& path) const { return root_ + path; }
  void Write(const std::string& path, std::string_view contents) const;
  std::string Read(const std::string& path) const;  // "" when there is none
  bool Exists(const std::string& path) const;

  // Puts a raw pseudo-terminal at `path` and returns the other end, which the caller closes. What one side writes the
  // other side reads: a modem channel, a serial device.
  int MakeTerminal(const std::string& path) const;

  // Starts a shipped program, with `drivers` (a shared library of this build, see platform/simulation.h) answering its
  // driver requests. That library is preloaded: it may stand in front of system calls too. The program's standard
  // output and error go to one file. "NAME=value" strings in `environment` are added to this process's own.
  pid_t Start(const std::string& program, const std::vector<std::string>& arguments = {},
              const std::string& drivers = "", const std::vector<std::string>& environment = {});
  // What the program has printed so far.
  std::string Output(pid_t program) const;
  // Waits as Eventually does, for what the program brings about. Throws when it ends before: so does the test.
  bool WaitFor(pid_t program, const std::function<bool()>& condition) const;
  // The exit status, or 128 + the signal that ended it; kills it and returns -1 when it runs longer.
  int Wait(pid_t program, int seconds = 30);
  void Kill(pid_t program, int signal);

 private:
  std::string folder_;  // holds the root and the outputs
  std::string root_;
  std::vector<pid_t> programs_;
};

// Asks until the condition holds, for at most `seconds`. False when it never did.
template <typename Condition>
bool Eventually(Condition condition, int seconds = 60) {
  const time_t end = time(nullptr) + seconds + 1;
  while (!condition()) {
    if (time(nullptr) > end) return false;
    usleep(5000);
  }
  return true;
}

// Reads until `size` bytes have come or nothing came for `seconds`.
std::string ReadBytes(int fd, size_t size, int seconds = 60);

}  // namespace platform
