#include "engineering/factorymenu/audio_hardware.h"

#include <fcntl.h>
#include <stdlib.h>
#include <unistd.h>

#include <algorithm>
#include <chrono>

#include "engineering/factorymenu/menu_log.h"
#include "engineering/factorymenu/modem.h"
#include "engineering/factorymenu/value_file.h"
#include "platform/device.h"

namespace factorymenu {

void at_cmd_audio_loop(int enable, int mode, int volume, int type, int format, int delay) {
  menu_log("mmitest en:%d,mode:%d,vol:%d,type:%d,format:%d,delay:%d", enable, mode, volume, type, format, delay);
  std::string command = "AT+SPVLOOP=" + std::to_string(enable);
  for (int value : {mode, std::min(volume, 9), type, format, delay}) command += "," + std::to_string(value);
  modem_send_at(0, command);
}

void at_cmd_change_outindevice(int output, int input) {
  menu_log("mmitest:outdevice:%d,indevice:%d", output, input);
  modem_send_at(0, "AT+SPVLOOP=4,,,,,," + std::to_string(output) + "," + std::to_string(input));
}

void SendAudioTestCmd(const std::string& text) {
  menu_log("write:%s", text.c_str());
  const std::string pipe = platform::DevicePath("/dev/pipe/mmi.audio.ctrl");
  const int fd = open(pipe.c_str(), O_WRONLY | O_NONBLOCK | O_CLOEXEC);
  if (fd < 0) {
    menu_error("pipe open error");
    return;
  }
  const auto deadline = std::chrono::steady_clock::now() + std::chrono::seconds(1);
  for (size_t sent = 0; sent < text.size();) {
    const ssize_t length = write(fd, text.data() + sent, text.size() - sent);
    if (length > 0) {
      sent += length;
    } else if (length < 0 && (errno == EAGAIN || errno == EINTR) && std::chrono::steady_clock::now() < deadline) {
      menu_log("pipe_write_warning ret is %zd", length);
      usleep(10'000);
    } else {
      menu_error("pipe write error ,bytes read is %zd", length);
      break;
    }
  }
  close(fd);
}

std::optional<int> headset_state() {
  const std::string state = read_value("/sys/class/switch/h2w/state");
  if (state.empty()) return std::nullopt;
  return atoi(state.c_str());
}

}  // namespace factorymenu
