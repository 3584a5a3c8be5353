#include "engineering/factorymenu/audio_hardware.h"

#include <algorithm>

#include "engineering/chips/audio_layer.h"
#include "engineering/factorymenu/menu_log.h"
#include "engineering/factorymenu/modem.h"

namespace factorymenu {
namespace {

void log_pipe_failure(ssize_t result, bool is_last) {
  if (is_last) {
    menu_error("pipe write error ,bytes read is %zd", result);
  } else {
    menu_log("pipe_write_warning ret is %zd", result);
  }
}

}  // namespace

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
  chips::writeAudioPipe(text, log_pipe_failure);
}

std::optional<int> headset_state() {
  const std::optional<int> state = chips::headsetState();
  if (!state) menu_error("%s: read failed", chips::kHeadsetSwitch);
  return state;
}

}  // namespace factorymenu
