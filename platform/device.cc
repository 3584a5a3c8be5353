#include "platform/device.h"

#include <sys/ioctl.h>

std::string platform::DevicePath(const std::string& path) { return path; }

int platform::DeviceRequest(int fd, unsigned long request, void* argument) { return ioctl(fd, request, argument); }

int platform::DeviceRequest(int fd, unsigned long request, unsigned long argument) {
  return ioctl(fd, request, argument);
}
