#include "engineering/cplogd/storage_manager.h"

#include <stdio.h>

#include <fstream>
#include <sstream>
#include <utility>

#include "engineering/cplogd/daemon_log.h"
#include "engineering/cplogd/folder.h"
#include "platform/device.h"

namespace cplogd {

StorageManager::StorageManager(Multiplexer& multiplexer)
    : monitor_(multiplexer, [this](const BlockEvent& event) { process_block_event(event); }) {}

void StorageManager::set_max_log_file_size(uint32_t bytes) {
  internal_.set_max_log_file_size(bytes);
  external_.set_max_log_file_size(bytes);
}

void StorageManager::set_overwrite(bool overwrite) {
  internal_.set_overwrite(overwrite);
  external_.set_overwrite(overwrite);
}

int StorageManager::init(const std::string& external_path) {
  external_path_ = external_path;
  if (internal_.init(tarn_dir_ ? "/data/tarn" : "/data", tarn_dir_) < 0) return -1;
  if (is_card_available() && init_ext_stor() < 0) info_log("init external storage failure");
  if (monitor_.init() < 0) {
    info_log("Netlink socket init fail.");
    return -1;
  }
  return 0;
}

std::unique_ptr<CpStorage> StorageManager::create_storage(const std::string& cp_name) {
  return std::unique_ptr<CpStorage>(new CpStorage(*this, cp_name));
}

void StorageManager::clear_logs() {
  close_files();
  if (!external_.is_initialized() && is_card_available()) init_ext_stor();
  for (MediaStorage* medium : {&internal_, &external_}) {
    if (medium->is_initialized()) medium->clear();
  }
  current_ = nullptr;
}

std::string StorageManager::current_top_dir() const { return current_ ? current_->top_dir() : ""; }

StorageManager::CallbackHandle StorageManager::add_medium_changed_callback(std::function<void()> callback) {
  medium_changed_[++last_handle_] = std::move(callback);
  return last_handle_;
}

StorageManager::CallbackHandle StorageManager::add_medium_removed_callback(std::function<void()> callback) {
  medium_removed_[++last_handle_] = std::move(callback);
  return last_handle_;
}

void StorageManager::remove_callback(CallbackHandle handle) {
  medium_changed_.erase(handle);
  medium_removed_.erase(handle);
}

void StorageManager::check_media_change() {
  const bool card_available = is_card_available();
  if (card_available && current_ != &external_ && card_pause_.is_over()) {
    info_log("Storage changing to external SD");
    const bool ready = external_.is_initialized() || init_ext_stor() == 0;
    if (!ready) info_log("init SD card failed");
    if (ready && switch_to(external_)) return;
    card_pause_.start();
  }
  if (!card_available && current_ == &external_) {
    info_log("sd card is umounted!");
    current_ = nullptr;
    call(medium_removed_);
    close_files();
  }
  if (!card_available) external_.forget();
  if (!current_) switch_to(internal_);
}

void StorageManager::process_block_event(const BlockEvent& event) {
  if (event.added && card_removed_) {
    // The same card again or another one: the mount table tells.
    card_removed_ = false;
    external_path_.clear();
  } else if (!event.added && event.major == major_ && event.minor == minor_) {
    card_removed_ = true;
    close_files();
  }
}

MediaStorage* StorageManager::medium(Medium medium) {
  if (medium == Medium::kCurrent) return current_;
  MediaStorage& asked = medium == Medium::kInternal ? internal_ : external_;
  return asked.is_initialized() ? &asked : nullptr;
}

bool StorageManager::is_card_available() {
  if (card_removed_) return false;
  return external_path_.empty() ? check_vfat_mount() : is_accessible(external_path_);
}

// A card's line begins with its device, as in "/dev/block/vold/public:179,1 /storage/sdcard0 vfat rw".
bool StorageManager::check_vfat_mount() {
  std::ifstream mounts(platform::DevicePath("/proc/mounts"));
  if (!mounts) {
    err_log("can't open /proc/mounts");
    return false;
  }
  for (std::string line; std::getline(mounts, line);) {
    if (line.find(" vfat ") == std::string::npos) continue;
    std::string device, path, type;
    std::istringstream(line) >> device >> path >> type;
    const size_t colon = device.find(':');
    unsigned major, minor;
    if (colon == std::string::npos || type != "vfat" || sscanf(&device[colon], ":%u,%u", &major, &minor) != 2) continue;
    if (!is_accessible(path)) return false;
    major_ = major;
    minor_ = minor;
    external_path_ = path;
    info_log("major number: %u, minor number: %u.", major, minor);
    info_log("sd card is mounted at path: %s.", path.c_str());
    return true;
  }
  return false;
}

int StorageManager::init_ext_stor() {
  if (tarn_dir_) info_log("CP log saved to tarn/modem_log");
  return external_.init(external_path_ + (tarn_dir_ ? "/tarn" : ""), tarn_dir_);
}

bool StorageManager::switch_to(MediaStorage& medium) {
  if (!medium.create_cp_set()) return false;
  close_files();
  current_ = &medium;
  call(medium_changed_);
  return true;
}

void StorageManager::close_files() {
  for (CpStorage* storage : storages_) storage->close();
}

void StorageManager::call(const Callbacks& callbacks) {
  const Callbacks now = callbacks;
  for (const auto& [handle, callback] : now) {
    if (callbacks.contains(handle)) callback();
  }
}

}  // namespace cplogd
