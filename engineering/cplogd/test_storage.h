#pragma once

#include <filesystem>
#include <map>
#include <memory>
#include <random>
#include <string>

#include "engineering/cplogd/storage_manager.h"
#include "platform/testing/handset.h"

namespace cplogd {

// A handset with internal storage and a storage manager, for the tests of what writes there.
struct TestStorage {
  TestStorage() {
    handset.Write("/proc/mounts", "rootfs / rootfs ro 0 0\n");
    std::filesystem::create_directory(handset.Path("/data"));
    manager = std::make_unique<StorageManager>(multiplexer);
  }

  // The regular files below a folder of the handset: name -> contents.
  std::map<std::string, std::string> files(const std::string& folder = "/data/modem_log") const {
    std::map<std::string, std::string> result;
    const std::string path = handset.Path(folder);
    for (const auto& entry : std::filesystem::recursive_directory_iterator(path)) {
      const std::string file = entry.path();
      if (entry.is_regular_file()) result[entry.path().filename()] = handset.Read(folder + file.substr(path.size()));
    }
    return result;
  }

  platform::Handset handset;
  Multiplexer multiplexer;
  std::unique_ptr<StorageManager> manager;
};

inline std::string random_bytes(size_t size) {
  std::minstd_rand random;
  std::string bytes(size, 0);
  for (char& byte : bytes) byte = static_cast<char>(random() >> 8);
  return bytes;
}

}  // namespace cplogd
