#pragma once

#include <functional>
#include <string>

// The simulated handset, for tests. Link `device_simulated` in place of `device`, or start a shipped program with the
// simulated library's folder in LD_LIBRARY_PATH and:
//   HANDSET_ROOT     the folder that stands for "/"
//   HANDSET_DRIVERS  a shared library whose function `handset_driver_request` answers the driver requests
namespace platform {

// The folder that stands for "/"; empty for the real one. Overrides HANDSET_ROOT.
void SetHandsetRoot(const std::string& folder);

// Answers a driver request to the device opened by `path` (as the handset names it): the result, or -errno.
// The argument is what the program passed on, a pointer or a plain number.
using DriverRequestHandler = std::function<int(const std::string& path, int fd, unsigned long request, void* argument)>;
void SetDriverRequestHandler(DriverRequestHandler handler);

}  // namespace platform

// What the library in HANDSET_DRIVERS exports. Same meaning as DriverRequestHandler.
extern "C" int handset_driver_request(const char* path, int fd, unsigned long request, void* argument);
