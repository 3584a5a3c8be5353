#include "engineering/graphics/input_events.h"

#include <dirent.h>
#include <fcntl.h>
#include <poll.h>
#include <stdlib.h>
#include <string.h>
#include <unistd.h>

#include <algorithm>
#include <string>
#include <vector>

#include "platform/device.h"

namespace graphics {

static_assert(sizeof(void*) != 4 || sizeof(input_event) == 16);

static std::vector<pollfd> devices;

// Their numbers, in order; there may be gaps.
static std::vector<int> event_devices() {
  std::vector<int> numbers;
  DIR* folder = opendir(platform::DevicePath("/dev/input").c_str());
  if (!folder) return numbers;
  while (const dirent* entry = readdir(folder)) {
    if (strncmp(entry->d_name, "event", 5) == 0) numbers.push_back(atoi(entry->d_name + 5));
  }
  closedir(folder);
  std::sort(numbers.begin(), numbers.end());
  return numbers;
}

static int open_event_device(int number, int flags) {
  return open(platform::DevicePath("/dev/input/event" + std::to_string(number)).c_str(), flags | O_CLOEXEC);
}

void input_init() {
  constexpr size_t kMaxDevices = 16;
  devices.clear();
  for (int number : event_devices()) {
    const int fd = devices.size() < kMaxDevices ? open_event_device(number, O_RDONLY) : -1;
    if (fd >= 0) devices.push_back({fd, POLLIN, 0});
  }
}

int input_get_event(input_event* event, bool dont_wait) {
  do {
    if (poll(devices.data(), devices.size(), dont_wait ? 0 : -1) <= 0) continue;
    for (pollfd& device : devices) {
      if (device.revents & POLLIN && read(device.fd, event, sizeof *event) == sizeof *event) return device.fd;
      if (device.revents & (POLLERR | POLLHUP | POLLNVAL)) device.fd = -1;  // unplugged: it would never wait again
    }
  } while (!dont_wait);
  return -1;
}

std::optional<input_event> next_event(int fd, int milliseconds) {
  pollfd wait = {fd, POLLIN, 0};
  input_event event;
  if (poll(&wait, 1, milliseconds) <= 0 || read(fd, &event, sizeof event) != sizeof event) return std::nullopt;
  return event;
}

std::string input_name(int fd) {
  char name[256] = {};
  if (platform::DeviceRequest(fd, EVIOCGNAME(sizeof name - 1), name) < 0) return "";
  return name;
}

int open_input_device(int flags, const std::function<bool(const std::string& name)>& accepts) {
  for (int number : event_devices()) {
    const int fd = open_event_device(number, flags);
    if (fd < 0) continue;
    if (accepts(input_name(fd))) return fd;
    close(fd);
  }
  return -1;
}

int AxisRange::ToPixels(int value, int pixels) const {
  const int64_t span = static_cast<int64_t>(maximum) - minimum;
  return static_cast<int>((static_cast<int64_t>(value) - minimum) * pixels / span);
}

std::optional<AxisRange> axis_range(int fd, int axis) {
  input_absinfo range = {};
  if (platform::DeviceRequest(fd, EVIOCGABS(axis), &range) < 0 || range.maximum <= range.minimum) return std::nullopt;
  return AxisRange{range.minimum, range.maximum};
}

}  // namespace graphics
