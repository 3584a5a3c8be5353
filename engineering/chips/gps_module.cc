#include "engineering/chips/gps_module.h"

#include <algorithm>
#include <mutex>
#include <string>
#include <thread>

namespace chips {
namespace {

std::mutex mutex;
std::vector<int>& ratios = *new std::vector<int>;  // never destroyed: reports may come until the end

}  // namespace

pthread_t createThread(const char* name, void (*start)(void*), void* argument) {
  std::thread thread(start, argument);
  const pthread_t id = thread.native_handle();
  pthread_setname_np(id, std::string(name).substr(0, 15).c_str());
  thread.detach();
  return id;
}

void keepReport(const GpsSvStatus& status) {
  std::lock_guard<std::mutex> lock(mutex);
  ratios.clear();
  for (int index = 0; index < std::min(status.num_svs, GPS_MAX_SVS); ++index) {
    const float ratio = status.sv_list[index].snr;
    ratios.push_back(ratio > 0 ? static_cast<int>(std::min(ratio, 255.0f)) : 0);
  }
}

std::vector<int> signalRatios() {
  std::lock_guard<std::mutex> lock(mutex);
  return ratios;
}

}  // namespace chips
