#pragma once

#include <string>

// The one seam between a program and the handset's files and devices: open(DevicePath("/dev/fm").c_str(), ...) and
// DeviceRequest(fd, ...) in place of ioctl. On the handset both do nothing of their own. The simulated library, loaded
// in place of the plain one, puts a folder where "/" was and lets a test answer the requests (platform/simulation.h).
namespace platform {

// The path to open for an absolute path of the handset.
std::string DevicePath(const std::string& path);

// ioctl: 0 or more on success, -1 with errno on failure.
int DeviceRequest(int fd, unsigned long request, void* argument);
int DeviceRequest(int fd, unsigned long request, unsigned long argument);

}  // namespace platform
