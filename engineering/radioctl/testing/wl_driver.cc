#include <net/if.h>
#include <stdint.h>
#include <stdio.h>
#include <string.h>
#include <sys/ioctl.h>

#include <string>

#include "platform/simulation.h"

// The Wi-Fi driver, in whose place this prints each request between the lines of the program. The power mode is 7.
extern "C" int handset_driver_request(const char*, int, unsigned long request, void* argument) {
  const auto* interface_request = static_cast<const ifreq*>(argument);
  const char* record = interface_request->ifr_data;  // command, buffer, length and set flag in native words
  uint32_t command, length;
  char* buffer;
  memcpy(&command, record, 4);
  memcpy(&buffer, record + sizeof(void*), sizeof buffer);
  memcpy(&length, record + 2 * sizeof(void*), 4);
  const bool set = record[2 * sizeof(void*) + 4];
  const std::string name = command == 263 ? buffer : "";
  int32_t value;
  memcpy(&value, buffer + (name.empty() ? 0 : name.size() + 1), 4);
  printf("%s %s %u %s=%d, %u bytes\n", request == SIOCDEVPRIVATE ? interface_request->ifr_name : "?",
         set ? "set" : "get", command, name.c_str(), value, length);
  if (!set) memcpy(buffer, "\7\0\0\0", 4);
  return 0;
}
