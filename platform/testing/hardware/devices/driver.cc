/*
 * Keeps a table from path prefix to answering function, filled by static Drivers and searched in
 * sorted order for each request.
 */
#include "platform/testing/hardware/devices/driver.h"

#include <errno.h>

#include <map>

#include "platform/simulation.h"

namespace platform {
namespace {

// Made on first use, since Drivers in other files may register before this file's statics exist.
std::map<std::string, Driver::Answer>& Answers() {
  static auto* answers = new std::map<std::string, Driver::Answer>;
  return *answers;
}

}  // namespace

Driver::Driver(const std::string& path, Answer answer) { Answers()[path] = std::move(answer); }

}  // namespace platform

int handset_driver_request(const char* path, int fd, unsigned long request, void* argument) {
  for (const auto& [prefix, answer] : platform::Answers()) {
    if (std::string(path).starts_with(prefix)) return answer(fd, request, argument);
  }
  return -ENOTTY;
}
