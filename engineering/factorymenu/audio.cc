#include "engineering/factorymenu/audio.h"

#include <unistd.h>

#include "engineering/factorymenu/audio_hardware.h"
#include "engineering/factorymenu/screen.h"
#include "engineering/factorymenu/test_config.h"
#include "engineering/factorymenu/test_results.h"

namespace factorymenu {
namespace {

void show_test(const char* title, const char* text) {
  ui_clear_screen();
  ui_show_title(title);
  ui_print(2, kWhite, "%s", text);
  gfx_flip();
}

int ask_operator(int id) {
  const int verdict = ui_handle_button("success", nullptr, "fail");
  set_test_result(id, verdict);
  return verdict;
}

int test_loop(int id, LoopMode mode, int microphone) {
  at_cmd_audio_loop(0, kNoLoop, 0, 0, 0, 0);
  usleep(5000);
  at_cmd_audio_loop(1, mode);
  at_cmd_change_outindevice(2, microphone);
  const int verdict = ask_operator(id);
  at_cmd_audio_loop(0, mode);
  return verdict;
}

}  // namespace

int test_mainloop_start() {
  show_test("> mainloop test", "loop with mic & speaker testing...");
  return test_loop(kMainLoop, kMainLoopMode, 1);
}

int test_assisloop_start() {
  show_test("> assisloop test", "loop with mic & receiver testing...");
  return test_loop(kAuxiliaryLoop, kAuxiliaryLoopMode, 2);
}

int test_receiver_start() {
  show_test("> test receiver", "playing wave from receiver now...");
  SendAudioTestCmd(
      "out_devices_test=1;test_stream_route=1;samplerate=44100;channels=2;filepath=/system/media/engtest_sample.pcm;");
  const int verdict = ask_operator(kReceiver);
  SendAudioTestCmd("out_devices_test=0");
  return verdict;
}

}  // namespace factorymenu
