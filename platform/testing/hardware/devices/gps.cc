/*
 * Plays a GPS module whose satellite reports come from the script. Init keeps the program's
 * callbacks and has the program make the thread that runs the jobs. Start turns each report line
 * into a delayed job for that thread, Stop drops those still waiting, and Cleanup ends the thread.
 */
#include <hardware/gps.h>
#include <unistd.h>

#include <algorithm>
#include <sstream>

#include "platform/testing/hardware/devices/module.h"
#include "platform/testing/hardware/devices/script.h"

// /script/gps: "report MILLISECONDS SNR..." for each report of the satellites, that long after the start; "init
// MILLISECONDS" for how long init takes; "init-result N" and "start-result N".
namespace platform {
namespace {

GpsCallbacks* callbacks;
ModuleThread& thread = *new ModuleThread;  // never destroyed: it may run until the process ends

// Records the call before looking up its result, so that a call scripted to fail is in the record
// too.
int Result(const char* operation) {
  RecordCall("gps %s", operation);
  return std::stoi(ScriptValue("gps", std::string(operation) + "-result", "0"));
}

int Init(GpsCallbacks* program) {
  usleep(1000 * std::stoi(ScriptValue("gps", "init", "0")));
  const int result = Result("init");
  if (result != 0) return result;
  callbacks = program;
  // Comes before the thread, so that a Cleanup that overtakes the thread's start still waits for
  // it.
  thread.Begin();
  callbacks->create_thread(
      "gps_state", [](void*) { thread.Run(); }, nullptr);
  return 0;
}

void Report(const std::vector<float>& ratios) {
  GpsSvStatus status = {};
  status.size = sizeof status;
  status.num_svs = static_cast<int>(ratios.size());
  for (size_t index = 0; index < std::min<size_t>(ratios.size(), GPS_MAX_SVS); ++index) {
    status.sv_list[index] = {sizeof(GpsSvInfo), static_cast<int>(index) + 1, ratios[index], 45, 90};
  }
  callbacks->sv_status(&status);
}

int Start() {
  const int result = Result("start");
  if (result != 0) return result;
  for (const std::string& line : ScriptLines("gps")) {
    std::istringstream words(line);
    std::string word;
    int delay;
    if (!(words >> word >> delay) || word != "report") continue;
    std::vector<float> ratios;
    for (float ratio; words >> ratio;) ratios.push_back(ratio);
    // "report 1000 30 25.5" becomes a job in 1000 ms with the ratios 30 and 25.5. The job holds
    // its own copy, as the vector ends with this turn of the loop.
    thread.Post(delay, [ratios] { Report(ratios); });
  }
  return 0;
}

int Stop() {
  // Waits for a report under way, so none reaches the program after Stop.
  thread.Clear();
  return Result("stop");
}

void Cleanup() {
  thread.End();
  RecordCall("gps cleanup");
}

const GpsInterface gps_interface = {
    sizeof gps_interface, Init, Start, Stop, Cleanup, nullptr, nullptr, [](uint16_t flags) {
      RecordCall("gps delete aiding data %X", flags);
    }};

gps_device_t device = {MakeDevice(), [](gps_device_t*) { return &gps_interface; }};
hw_module_t module;
const Module registered(GPS_HARDWARE_MODULE_ID, &module, [](const std::string&) { return &device.common; });

}  // namespace
}  // namespace platform
