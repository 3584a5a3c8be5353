#include <errno.h>
#include <hardware_legacy/wifi.h>
#include <string.h>

#include <algorithm>
#include <condition_variable>
#include <deque>
#include <mutex>
#include <string>

#include "platform/testing/hardware/devices/script.h"

// /script/wifi: the access points as the supplicant lists them after "SCAN_RESULTS", one a line with tabs between the
// fields, each with "ap " in front; "scan silent" for a supplicant that never reports the end of a scan; "driver fail",
// "supplicant fail"; "refuse N" for how many connections are refused first.
namespace {

using platform::RecordCall;
using platform::ScriptValue;

std::mutex mutex;
std::condition_variable& changed = *new std::condition_variable;  // never destroyed: a listener may wait at the end
std::deque<std::string> events;
bool loaded, connected;
int refused;

int Answer(const std::string& key) {
  RecordCall("wifi %s", key.c_str());
  return ScriptValue("wifi", key, "") == "fail" ? -1 : 0;
}

void Report(const std::string& event) {
  events.push_back(event);
  changed.notify_all();
}

std::string Reply(const std::string& command) {
  if (command.ends_with(" SCAN") && ScriptValue("wifi", "scan", "") != "silent") {
    Report("<3>CTRL-EVENT-SCAN-RESULTS ");
  }
  if (!command.ends_with(" SCAN_RESULTS")) return "OK\n";
  std::string reply = "bssid / frequency / signal level / flags / ssid\n";
  for (const std::string& line : platform::ScriptLines("wifi")) {
    if (line.starts_with("ap ")) reply += line.substr(3) + '\n';
  }
  return reply;
}

}  // namespace

int is_wifi_driver_loaded() {
  std::lock_guard<std::mutex> lock(mutex);
  return loaded;
}

int wifi_load_driver() {
  std::lock_guard<std::mutex> lock(mutex);
  const int result = Answer("driver");
  loaded = result == 0;
  return result;
}

int wifi_unload_driver() {
  std::lock_guard<std::mutex> lock(mutex);
  loaded = false;
  return Answer("unload driver");
}

int wifi_start_supplicant(int) {
  std::lock_guard<std::mutex> lock(mutex);
  refused = 0;
  return Answer("supplicant");
}

int wifi_stop_supplicant(int) { return Answer("stop supplicant"); }

int wifi_connect_to_supplicant() {
  std::lock_guard<std::mutex> lock(mutex);
  RecordCall("wifi connect");
  connected = ++refused > std::stoi(ScriptValue("wifi", "refuse", "0"));
  events.clear();
  return connected ? 0 : -1;
}

void wifi_close_supplicant_connection() {
  std::lock_guard<std::mutex> lock(mutex);
  RecordCall("wifi close");
  connected = false;
  changed.notify_all();
}

int wifi_command(const char* command, char* reply, size_t* length) {
  std::lock_guard<std::mutex> lock(mutex);
  RecordCall("wifi command %s", command);
  if (!connected) return -1;
  const std::string text = Reply(command);
  *length = std::min(*length, text.size());
  memcpy(reply, text.data(), *length);
  return 0;
}

int wifi_wait_for_event(char* event, size_t size) {
  std::unique_lock<std::mutex> lock(mutex);
  changed.wait(lock, [] { return !connected || !events.empty(); });
  std::string text = "<3>CTRL-EVENT-TERMINATING ";
  if (connected) {
    text = events.front();
    events.pop_front();
  }
  text.resize(std::min(text.size(), size - 1));
  memcpy(event, text.c_str(), text.size() + 1);
  return static_cast<int>(text.size());
}
