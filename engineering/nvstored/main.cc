#include <errno.h>
#include <fcntl.h>
#include <stdlib.h>
#include <string.h>
#include <unistd.h>

#include "engineering/nvstored/nv_channel.h"
#include "engineering/nvstored/nv_config.h"
#include "engineering/nvstored/nv_log.h"
#include "platform/device.h"

namespace {

constexpr size_t kMaxModemType = 9;

int open_channel(const std::string& path) {
  for (bool told = false;; told = true) {
    const int fd = open(platform::DevicePath(path).c_str(), O_RDWR | O_NOCTTY | O_CLOEXEC);
    if (fd >= 0) return fd;
    if (!told) nv_log("%s open failed: %s, waiting...", path.c_str(), strerror(errno));
    sleep(1);
  }
}

}  // namespace

// Keeps the modem's non-volatile items on flash.
int main(int argc, char** argv) {
  if (argc != 3) {
    nv_log("Usage:\n");
    nv_log("\tnvstored modemtype is_cali_mode\n");
    return 0;
  }
  if (strlen(argv[1]) > kMaxModemType) {
    nv_log("modem type length is too long\n");
    return 0;
  }
  nv_modem_type = argv[1];
  nv_log("argv1 %s argv[1] %s\n", nv_modem_type.c_str(), argv[1]);
  const int is_cali_mode = static_cast<int>(strtol(argv[2], nullptr, 10)) & 0xFF;
  nv_log("is_cali_mode %d \n", is_cali_mode);
  const std::optional<NvConfig> config = read_nv_config();
  if (!config) {
    nv_log("init args failed,check the system.prop file\n");
    return 0;
  }

  NvStore store(config->images, is_cali_mode);
  for (;;) {
    const int fd = open_channel(config->channel);
    nv_log("channel open\n");
    const bool served = NvChannel(fd, store).serve();
    nv_log("channel close\n");
    close(fd);
    if (!served) sleep(1);  // the modem is down: it would fail again at once
  }
}
