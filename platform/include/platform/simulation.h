#pragma once

#include <functional>
#include <string>

// The simulated handset. Its library stands in front of the plain one: tests name `simulation` in TEST_USES, shipped
// programs are started with it preloaded by LD_PRELOAD (platform/testing/handset.h does so). A folder then stands for
// "/", which the environment names in HANDSET_ROOT, and a test answers the driver requests. Whoever is at the other end
// of a local socket runs as the user whose number is in /dev/__peer_user__, if there is that file.
namespace platform {

// The folder that stands for "/"; empty for the real one.
void SetHandsetRoot(const std::string& folder);

// Answers a driver request to the device that was opened as `path`: the result, or -errno. The argument is what the
// program passed on, a pointer or a plain number. Without an answerer every request gives -1 with ENOTTY.
using DriverRequestHandler = std::function<int(const std::string& path, int fd, unsigned long request, void* argument)>;
void SetDriverRequestHandler(DriverRequestHandler handler);

}  // namespace platform

// A program takes its answers from this function of the drivers that it was started or linked with.
extern "C" int handset_driver_request(const char* path, int fd, unsigned long request, void* argument);
