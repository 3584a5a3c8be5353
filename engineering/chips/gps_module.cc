#include "engineering/chips/gps_module.h"

#include <algorithm>
#include <string>
#include <thread>

namespace chips {

pthread_t create_thread(const char* name, void (*start)(void*), void* argument) {
  std::thread thread(start, argument);
  const pthread_t id = thread.native_handle();
  pthread_setname_np(id, std::string(name).substr(0, 15).c_str());
  thread.detach();
  return id;
}

std::vector<int> signal_ratios(const GpsSvStatus& status) {
  std::vector<int> ratios;
  for (int index = 0; index < std::min(status.num_svs, GPS_MAX_SVS); ++index) {
    const float ratio = status.sv_list[index].snr;
    ratios.push_back(ratio > 0 ? static_cast<int>(std::min(ratio, 255.0f)) : 0);
  }
  return ratios;
}

}  // namespace chips
