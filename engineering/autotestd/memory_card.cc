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

std::vector<std::string> entriesOf(const std::string& folder) {
  const auto names = chips::listFolder(folder);
  if (!names) logError("%s open fail", folder.c_str());
  return names.value_or(std::vector<std::string>());
}

// The path of the folder's first entry with such a name; empty without one.
std::string findEntry(const std::string& folder, const std::function<bool(const std::string&)>& accepts) {
  const std::vector<std::string> names = entriesOf(folder);
  const auto found = std::find_if(names.begin(), names.end(), accepts);
  return found == names.end() ? "" : folder + "/" + *found;
}

std::string findContaining(const std::string& folder, const std::string& part) {
  return findEntry(folder, [&](const std::string& name) { return name.find(part) != name.npos; });
}

// The card's block device as the links in /sys/block name it, "../devices/CONTROLLER/mmc_host/HOST/CARD/block/DEVICE";
// empty without a card.
std::string tcard_get_dev_path() {
  const auto is_controller = [](const std::string& name) { return name.starts_with("sdio_sd"); };
  std::string path = findEntry("/sys/devices", is_controller);
  if (path.empty()) path = findEntry("/sys/devices/platform", is_controller);
  if (path.empty()) {
    logError("ovsa-sdhci.0 is not found ");
    return "";
  }
  path = findContaining(path + "/mmc_host", "mmc");
  if (!path.empty()) path = findContaining(path, path.substr(path.rfind('/') + 1));
  if (!path.empty()) path = findContaining(path + "/block", "mmcblk");
  if (path.empty()) {
    logError("the tcard dir is not found ");
    return "";
  }
  path.replace(0, strlen("/sys"), "..");
  logInfo("the tcard dir is %s ", path.c_str());
  return path;
}

bool tcardIsPresent(const std::string& card) {
  for (const std::string& name : entriesOf("/sys/block")) {
    char device[256] = {};
    const std::string link = platform::DevicePath("/sys/block/" + name);
    if (readlink(link.c_str(), device, sizeof device - 1) < 0) {
      logError("readlink error: %s(%d)", strerror(errno), errno);
      continue;
    }
    logInfo("link name = %s, real name = %s, TCARD_DEV_NAME=%s", name.c_str(), device, card.c_str());
    if (!strstr(device, card.c_str())) continue;
    logInfo("TCard is present.");
    return true;
  }
  return false;
}

}  // namespace

int testTCard(const Payload& data, std::span<uint8_t>) {
  logInfo("data[0] = %d", data[0]);
  const std::string card = tcard_get_dev_path();
  return !card.empty() && tcardIsPresent(card) ? 0 : -1;
}

}  // namespace autotestd
