#include <errno.h>
#include <sys/mount.h>
#include <unistd.h>

#include <fstream>

#include "platform/device.h"
#include "platform/kernel_module.h"
#include "platform/testing/hardware/devices/script.h"

// System calls that would change this machine. /script/kernel: "init_module ERROR", "delete_module ERROR" and "mount
// ERROR" give error numbers.
namespace {

int Answer(const char* call) {
  errno = std::stoi(platform::ScriptValue("kernel", call, "0"));
  return errno ? -1 : 0;
}

// The path on the handset of a path that went through DevicePath.
std::string HandsetPath(const char* path) {
  const std::string root = platform::DevicePath("/"), text = path ? path : "none";
  return text.starts_with(root) ? text.substr(root.size() - 1) : text;
}

}  // namespace

int init_module(const void*, unsigned long size, const char* parameters) {
  platform::RecordCall("insert module of %lu bytes '%s'", size, parameters);
  return Answer("init_module");
}

int delete_module(const char* name, unsigned int) {
  platform::RecordCall("remove module %s", name);
  return Answer("delete_module");
}

int mount(const char* source, const char* target, const char* type, unsigned long, const void*) noexcept {
  const std::string from = HandsetPath(source), to = HandsetPath(target);
  platform::RecordCall("mount %s %s %s", from.c_str(), to.c_str(), type);
  if (Answer("mount") != 0) return -1;
  std::ofstream(platform::DevicePath("/proc/mounts"), std::ios::app) << from << ' ' << to << ' ' << type << " rw 0 0\n";
  return 0;
}

void sync() noexcept { platform::RecordCall("sync"); }
