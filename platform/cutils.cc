#include <cutils/android_reboot.h>
#include <cutils/misc.h>
#include <cutils/properties.h>
#include <cutils/sockets.h>
#include <errno.h>
#include <stddef.h>
#include <stdio.h>
#include <stdlib.h>
#include <string.h>
#include <sys/socket.h>
#include <sys/stat.h>
#include <sys/un.h>
#include <unistd.h>

#include <algorithm>
#include <fstream>
#include <iterator>
#include <string>

#include "platform/device.h"

namespace {

// Each property is a file of that name, so that a simulated handset has its own.
std::string PropertyPath(const std::string& name) { return platform::DevicePath("/dev/__properties__/" + name); }

// Nobody starts and stops services here: one that the handset has is at once what it is asked to be.
int SetService(const std::string& name, bool runs) {
  const std::string state = "init.svc." + name;
  if (access(PropertyPath(state).c_str(), F_OK) != 0) return 0;
  return property_set(state.c_str(), runs ? "running" : "stopped");
}

// The address of a named socket. A simulated handset's abstract names begin with its folder: they are seen by the whole
// machine, where several tests may run.
socklen_t LocalAddress(const std::string& name, int name_space, sockaddr_un* address) {
  *address = {};
  address->sun_family = AF_UNIX;
  std::string path;
  if (name_space == ANDROID_SOCKET_NAMESPACE_ABSTRACT) {
    const std::string root = platform::DevicePath("/");
    path = '\0' + (root == "/" ? name : root + name);
  } else {
    path = platform::DevicePath(name_space == ANDROID_SOCKET_NAMESPACE_RESERVED ? "/dev/socket/" + name : name) + '\0';
  }
  if (path.size() > sizeof address->sun_path) return 0;
  memcpy(address->sun_path, path.data(), path.size());
  return offsetof(sockaddr_un, sun_path) + path.size();
}

// A socket on which `attach` (connect, or bind and listen) succeeded.
template <typename Attach>
int LocalSocket(const char* name, int name_space, int type, Attach attach) {
  sockaddr_un address;
  const socklen_t length = LocalAddress(name, name_space, &address);
  if (length == 0) {
    errno = ENAMETOOLONG;
    return -1;
  }
  const int fd = socket(AF_UNIX, type, 0);
  if (fd < 0 || attach(fd, address, length) == 0) return fd;
  const int error = errno;
  close(fd);
  errno = error;
  return -1;
}

}  // namespace

int property_get(const char* key, char* value, const char* default_value) {
  std::ifstream file(PropertyPath(key));
  std::string text = default_value ? default_value : "";
  if (file) text.assign(std::istreambuf_iterator<char>(file), {});
  text.resize(std::min<size_t>(text.size(), PROPERTY_VALUE_MAX - 1));
  memcpy(value, text.c_str(), text.size() + 1);
  return text.size();
}

int property_set(const char* key, const char* value) {
  if (strlen(value) >= PROPERTY_VALUE_MAX) return -1;
  const bool starts = strcmp(key, "ctl.start") == 0;
  if (starts || strcmp(key, "ctl.stop") == 0) return SetService(value, starts);
  mkdir(platform::DevicePath("/dev").c_str(), 0755);
  mkdir(platform::DevicePath("/dev/__properties__").c_str(), 0755);
  // Other processes see the old value or the new one, never an emptied file (atomic rename).
  const std::string path = PropertyPath(key), aside = path + ".new" + std::to_string(getpid());
  std::ofstream file(aside);
  file << value << std::flush;
  return file && rename(aside.c_str(), path.c_str()) == 0 ? 0 : -1;
}

int socket_local_client(const char* name, int name_space, int type) {
  return LocalSocket(name, name_space, type, [](int fd, const sockaddr_un& address, socklen_t length) {
    return connect(fd, reinterpret_cast<const sockaddr*>(&address), length);
  });
}

int socket_local_server(const char* name, int name_space, int type) {
  return LocalSocket(name, name_space, type, [&](int fd, const sockaddr_un& address, socklen_t length) {
    if (name_space != ANDROID_SOCKET_NAMESPACE_ABSTRACT) unlink(address.sun_path);
    if (bind(fd, reinterpret_cast<const sockaddr*>(&address), length) != 0) return -1;
    return type == SOCK_STREAM ? listen(fd, 4) : 0;
  });
}

int android_reboot(unsigned int command, int, const char* argument) {
  std::ofstream file(platform::DevicePath("/dev/__reboot__"));
  file << std::hex << command << " " << (argument ? argument : "") << std::flush;
  return file ? 0 : -1;
}

void* load_file(const char* path, unsigned* size) {
  std::ifstream file(path, std::ios::binary);
  if (!file) return nullptr;
  const std::string contents((std::istreambuf_iterator<char>(file)), {});
  void* copy = malloc(contents.size() + 1);
  if (!copy) return nullptr;
  memcpy(copy, contents.c_str(), contents.size() + 1);
  if (size) *size = contents.size();
  return copy;
}
