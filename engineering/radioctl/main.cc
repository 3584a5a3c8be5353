#include <errno.h>
#include <net/if.h>
#include <stddef.h>
#include <stdint.h>
#include <stdio.h>
#include <stdlib.h>
#include <string.h>
#include <sys/ioctl.h>
#include <sys/socket.h>
#include <unistd.h>

#include <string>
#include <thread>
#include <utility>

#include "engineering/trusted_peers/trusted_peers.h"
#include "platform/device.h"

// Sends one command to the wireless-connectivity daemon and prints its reply, or reads and sets the power management of
// the Wi-Fi chip.

namespace {

constexpr size_t kMaxCommand = 254;

// What the wl driver takes through the interface request's data pointer.
struct WlRequest {
  uint32_t command;
  void* buffer;
  uint32_t length;
  uint8_t set;
  uint32_t results[2];  // for the driver
};
static_assert(sizeof(void*) != 4 || (offsetof(WlRequest, set) == 12 && sizeof(WlRequest) == 24));

constexpr uint32_t WLC_GET_PM = 85, WLC_SET_PM = 86, WLC_SET_VAR = 263;

int wl_ioctl(const char* interface, uint32_t command, void* buffer, uint32_t length, bool set) {
  const int fd = socket(AF_INET, SOCK_DGRAM | SOCK_CLOEXEC, 0);
  if (fd < 0) {
    printf("%s: fail get socket\n", __func__);
    return -1;
  }
  WlRequest request = {command, buffer, length, set, {}};
  ifreq interface_request = {};
  strncpy(interface_request.ifr_name, interface, IFNAMSIZ - 1);
  interface_request.ifr_data = reinterpret_cast<char*>(&request);
  const int result = platform::DeviceRequest(fd, SIOCDEVPRIVATE, &interface_request);
  if (result < 0) printf("%s: fail SIOCDEVPRIVATE(%s)\n", __func__, strerror(errno));
  close(fd);
  return result;
}

int set_wifi_power_mode(int32_t mode) {
  const int result = wl_ioctl("wlan0", WLC_SET_PM, &mode, sizeof mode, true);
  printf("%s ret = %d \n", __func__, result);
  return result;
}

void set_wifi_variable(const char* function, const std::string& name, int32_t value) {
  char buffer[256] = {};  // its last byte ends what the driver leaves there
  memcpy(buffer, name.c_str(), name.size());
  memcpy(buffer + name.size() + 1, &value, sizeof value);
  const int result = wl_ioctl("wlan0", WLC_SET_VAR, buffer, sizeof buffer - 1, true);
  printf("%s: get wl reply: %s, ret = %d \n", function, buffer, result);
}

void get_wifi_power_mode() {
  int32_t mode = -1;
  const int result = wl_ioctl("wlan0", WLC_GET_PM, &mode, sizeof mode, false);
  printf("%s ret = %d, power_mode = %d \n", __func__, result, mode);
  printf("current PM: %d\n", mode);
}

void set_sleep_mode(int mode) {
  printf("set sleep_mode = %d\n", mode);
  if (mode != 0) {
    set_wifi_power_mode(5);
    return;
  }
  set_wifi_power_mode(0);
  set_wifi_variable("set_wifi_mpc_on", "mpc", 0);
  set_wifi_variable("set_wifi_roam_off", "roam_off", 1);
  set_wifi_power_mode(4);
}

int connect_radiod(const char* server) {
  int fd;
  bool refusing = false;
  ReconnectPause pause;
  while ((fd = connect_trusted_server(server)) < 0) {
    if (errno == EPERM && !std::exchange(refusing, true)) printf("%s: server %s is not trusted\n", __func__, server);
    printf("%s: Unable bind server %s, waiting...\n", __func__, server);
    std::this_thread::sleep_for(pause.next(false));
  }
  return fd;
}

}  // namespace

int main(int argc, char** argv) {
  setlinebuf(stdout);  // it may wait long for the daemon
  if (argc < 2) {
    printf("Usage: radioctl <cmd>\n");
    return -1;
  }
  const std::string first = argv[1];
  if (first == "sleepmode") {
    if (argc == 2) {
      get_wifi_power_mode();
    } else {
      set_sleep_mode(static_cast<int>(strtol(argv[2], nullptr, 10)));
    }
    return 0;
  }

  std::string command = first;
  for (int i = 2; i < argc; ++i) command += std::string(" ") + argv[i];
  if (command.size() > kMaxCommand) {
    printf("The command is longer than %zu characters\n", kMaxCommand);
    return -1;
  }
  const int fd = connect_radiod(first == "eng" ? "radiod_eng" : "radiod");
  printf("cmd: %s\n", command.c_str());
  TEMP_FAILURE_RETRY(send(fd, command.data(), command.size(), MSG_NOSIGNAL));

  char reply[128];
  ssize_t count;
  do {
    printf("%s: waiting for server %s\n", __func__, "radiod");
    count = read(fd, reply, sizeof reply);
    printf("%s: get %d bytes %.*s\n", __func__, static_cast<int>(count), count > 0 ? static_cast<int>(count) : 0,
           reply);
  } while (count < 0 && errno == EINTR);
  close(fd);
  return 0;
}
