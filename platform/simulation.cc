#include "platform/simulation.h"

#include <dlfcn.h>
#include <errno.h>
#include <fcntl.h>
#include <limits.h>
#include <stdlib.h>
#include <sys/socket.h>
#include <sys/stat.h>
#include <unistd.h>

#include <filesystem>
#include <fstream>
#include <map>
#include <mutex>

#include "platform/device.h"

namespace {

struct Simulation {
  std::mutex mutex;
  std::string root;
  platform::DriverRequestHandler handler;
  std::map<std::string, std::string> handset_names;  // real path of a device -> the name it was opened by
};

platform::DriverRequestHandler HandlerOfTheDrivers() {
  const auto answer =
      reinterpret_cast<decltype(&handset_driver_request)>(dlsym(RTLD_DEFAULT, "handset_driver_request"));
  if (!answer) return {};
  return [answer](const std::string& path, int fd, unsigned long request, void* argument) {
    return answer(path.c_str(), fd, request, argument);
  };
}

// Never destroyed: other threads may use devices until the process ends.
Simulation& TheSimulation() {
  static Simulation* simulation = [] {
    auto* made = new Simulation;
    if (const char* root = getenv("HANDSET_ROOT")) {
      made->root = root;
      unsetenv("LD_PRELOAD");  // what a started program starts is this machine's own: a shell, a tool
    }
    made->handler = HandlerOfTheDrivers();
    return made;
  }();
  return *simulation;
}

std::string RealPath(const std::string& path) {
  char real[PATH_MAX];
  return realpath(path.c_str(), real) ? real : path;
}

// Whoever opens an event device reads all its events, beside the other readers. So such a device is a folder here, and
// each opener gets a pipe of its own in it.
std::string EventPipe(const std::string& folder) {
  static int pipes = 0;
  const std::string pipe = folder + "/" + std::to_string(getpid()) + "." + std::to_string(pipes++);
  mkfifo(pipe.c_str(), 0600);
  open(pipe.c_str(), O_RDWR | O_CLOEXEC);  // stays open: without a writer the pipe would end
  return pipe;
}

}  // namespace

void platform::SetHandsetRoot(const std::string& folder) {
  Simulation& simulation = TheSimulation();
  std::lock_guard<std::mutex> lock(simulation.mutex);
  simulation.root = folder;
  simulation.handset_names.clear();
}

void platform::SetDriverRequestHandler(DriverRequestHandler handler) {
  Simulation& simulation = TheSimulation();
  std::lock_guard<std::mutex> lock(simulation.mutex);
  simulation.handler = std::move(handler);
}

std::string platform::DevicePath(const std::string& path) {
  Simulation& simulation = TheSimulation();
  std::lock_guard<std::mutex> lock(simulation.mutex);
  if (simulation.root.empty() || path.empty() || path[0] != '/') return path;
  std::string here = simulation.root + path;
  if (path.starts_with("/dev/input/event") && std::filesystem::is_directory(here)) here = EventPipe(here);
  simulation.handset_names[RealPath(here)] = path;
  return here;
}

int platform::DeviceRequest(int fd, unsigned long request, void* argument) {
  Simulation& simulation = TheSimulation();
  DriverRequestHandler handler;
  std::string path = RealPath("/proc/self/fd/" + std::to_string(fd));
  {
    std::lock_guard<std::mutex> lock(simulation.mutex);
    handler = simulation.handler;
    const auto name = simulation.handset_names.find(path);
    if (name != simulation.handset_names.end()) path = name->second;
  }
  const int result = handler ? handler(path, fd, request, argument) : -ENOTTY;
  constexpr int kMaxError = 4095;  // the C library passes on other negative results as they are
  if (result >= 0 || result < -kMaxError) return result;
  errno = -result;
  return -1;
}

int platform::DeviceRequest(int fd, unsigned long request, unsigned long argument) {
  return DeviceRequest(fd, request, reinterpret_cast<void*>(argument));
}

extern "C" int getsockopt(int fd, int level, int option, void* value, socklen_t* size) noexcept {
  static const auto real = reinterpret_cast<decltype(&getsockopt)>(dlsym(RTLD_NEXT, "getsockopt"));
  const int result = real(fd, level, option, value, size);
  if (result == 0 && level == SOL_SOCKET && option == SO_PEERCRED) {
    std::ifstream(platform::DevicePath("/dev/__peer_user__")) >> static_cast<ucred*>(value)->uid;
  }
  return result;
}
