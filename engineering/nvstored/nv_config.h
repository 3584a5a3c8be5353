#pragma once

#include <optional>
#include <string>
#include <vector>

#include "engineering/nvstored/nv_image_file.h"

constexpr uint32_t kNvSectorSize = 512;
constexpr uint32_t kNvMaxSectors = 1536;  // of one image

struct NvConfig {
  std::string channel;              // the device on which the modem writes
  std::vector<NvImageFile> images;  // fixed NV (id 1) and run-time NV (id 2)
};

// What the system's properties say of the modem nv_modem_type. Nothing when one is missing or wrong, which is logged.
std::optional<NvConfig> read_nv_config();
