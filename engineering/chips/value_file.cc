#include "engineering/chips/value_file.h"

#include <dirent.h>
#include <errno.h>
#include <fcntl.h>
#include <unistd.h>

#include "platform/device.h"

namespace chips {
namespace {

// Keeps the error of what was done with the file.
void closeFile(int fd) {
  const int error = errno;
  close(fd);
  errno = error;
}

}  // namespace

std::optional<std::string> readValue(const std::string& path, size_t size) {
  const int fd = open(platform::DevicePath(path).c_str(), O_RDONLY | O_CLOEXEC);
  if (fd < 0) return std::nullopt;
  std::string value(size, '\0');
  const ssize_t length = read(fd, value.data(), size);
  closeFile(fd);
  if (length < 0) return std::nullopt;
  value.resize(length);
  if (value.ends_with('\n')) value.pop_back();
  return value;
}

bool writeValue(const std::string& path, std::string_view bytes) {
  const int fd = open(platform::DevicePath(path).c_str(), O_WRONLY | O_TRUNC | O_CLOEXEC);
  if (fd < 0) return false;
  const bool good = write(fd, bytes.data(), bytes.size()) == static_cast<ssize_t>(bytes.size());
  closeFile(fd);
  return good;
}

std::optional<std::vector<std::string>> listFolder(const std::string& path) {
  DIR* folder = opendir(platform::DevicePath(path).c_str());
  if (!folder) return std::nullopt;
  std::vector<std::string> names;
  while (const dirent* entry = readdir(folder)) {
    const std::string name = entry->d_name;
    if (name != "." && name != "..") names.push_back(name);
  }
  closedir(folder);
  return names;
}

}  // namespace chips
