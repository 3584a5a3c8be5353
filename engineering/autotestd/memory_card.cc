#include <errno.h>
#include <string.h>
#include <unistd.h>

#include <algorithm>
#include <functional>

#include "engineering/autotestd/commands.h"
#include "engineering/autotestd/daemon_log.h"
#include "engineering/chips/value_file.h"
#include "platform/device.h"

// Command 8: is there a block device that belongs to the memory card's controller?
namespace autotestd {
namespace {

std::vector<std::string> entries_of(const std::string& folder) {
  const auto names = chips::list_folder(folder);
  if (!names) log_error("%s open fail", folder.c_str());
  return names.value_or(std::vector<std::string>());
}

// The path of the folder's first entry with such a name; empty without one.
std::string find_entry(const std::string& folder, const std::function<bool(const std::string&)>& accepts) {
  const std::vector<std::string> names = entries_of(folder);
  const auto found = std::find_if(names.begin(), names.end(), accepts);
  return found == names.end() ? "" : folder + "/" + *found;
}

std::string find_containing(const std::string& folder, const std::string& part) {
  return find_entry(folder, [&](const std::string& name) { return name.find(part) != name.npos; });
}

// The card's block device as the links in /sys/block name it, "../devices/CONTROLLER/mmc_host/HOST/CARD/block/DEVICE";
// empty without a card.
std::string tcard_get_dev_path() {
  const auto is_controller = [](const std::string& name) { return name.starts_with("sdio_sd"); };
  std::string path = find_entry("/sys/devices", is_controller);
  if (path.empty()) path = find_entry("/sys/devices/platform", is_controller);
  if (path.empty()) {
    log_error("ovsa-sdhci.0 is not found ");
    return "";
  }
  path = find_containing(path + "/mmc_host", "mmc");
  if (!path.empty()) path = find_containing(path, path.substr(path.rfind('/') + 1));
  if (!path.empty()) path = find_containing(path + "/block", "mmcblk");
  if (path.empty()) {
    log_error("the tcard dir is not found ");
    return "";
  }
  path.replace(0, strlen("/sys"), "..");
  log_info("the tcard dir is %s ", path.c_str());
  return path;
}

bool tcardIsPresent(const std::string& card) {
  for (const std::string& name : entries_of("/sys/block")) {
    char device[256] = {};
    const std::string link = platform::DevicePath("/sys/block/" + name);
    if (readlink(link.c_str(), device, sizeof device - 1) < 0) {
      log_error("readlink error: %s(%d)", strerror(errno), errno);
      continue;
    }
    log_info("link name = %s, real name = %s, TCARD_DEV_NAME=%s", name.c_str(), device, card.c_str());
    if (!strstr(device, card.c_str())) continue;
    log_info("TCard is present.");
    return true;
  }
  return false;
}

}  // namespace

int testTCard(const Payload& data, std::span<uint8_t>) {
  log_info("data[0] = %d", data[0]);
  const std::string card = tcard_get_dev_path();
  return !card.empty() && tcardIsPresent(card) ? 0 : -1;
}

}  // namespace autotestd
