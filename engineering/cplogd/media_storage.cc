#include "engineering/cplogd/media_storage.h"

#include <sys/statvfs.h>

#include <algorithm>

#include "engineering/cplogd/daemon_log.h"
#include "engineering/cplogd/folder.h"
#include "platform/device.h"

namespace cplogd {
namespace {

constexpr uint64_t kReserve = 8 * LogFile::kBufferSize;  // what a disk keeps free, so that it takes what is in buffers

// What may go to make room.
bool is_any(const LogFile&, bool) { return true; }
bool is_log(const LogFile& file, bool) { return file.type() == FileType::kLog; }
// Of the set that is being written: not what shows how its logs began and how they end, nor what is asked for by hand.
bool is_spare(const LogFile& file, bool is_log_at_end) {
  return !is_log_at_end && file.type() != FileType::kVersion && file.type() != FileType::kWcdmaIq;
}

}  // namespace

int MediaStorage::init(const std::string& parent, bool make_parent) {
  parent_ = parent;
  top_ = parent + "/modem_log";
  make_parent_ = make_parent;
  forget();
  if (make_top_dir() < 0) return -1;
  const int result = read_folder(top_, [this](const std::string& name, const struct stat& status) {
    if (!S_ISDIR(status.st_mode)) return;
    sets_.push_back(std::make_unique<CpSetDirectory>(top_ + "/" + name, usage_));
    sets_.back()->scan();
  });
  std::sort(sets_.begin(), sets_.end(), [](const auto& a, const auto& b) { return a->path() < b->path(); });
  initialized_ = result == 0;
  return result;
}

void MediaStorage::forget() {
  sets_.clear();
  current_ = nullptr;
  initialized_ = false;
}

void MediaStorage::clear() {
  sets_.clear();
  current_ = nullptr;
  std::vector<std::string> sets;
  read_folder(top_, [&](const std::string& name, const struct stat&) {
    if (name[0] >= '0' && name[0] <= '9') sets.push_back(top_ + "/" + name);
  });
  for (const std::string& set : sets) remove_tree(set);
}

CpSetDirectory* MediaStorage::create_cp_set() {
  if (make_top_dir() < 0) return nullptr;
  const tm now = local_time();
  char name[64];
  strftime(name, sizeof name, "/%Y-%m-%d-%H-%M-%S", &now);
  const std::string path = top_ + name;
  // Without network time the clock may stand where it stood at an earlier start: that set goes on.
  const auto same = std::find_if(sets_.begin(), sets_.end(), [&](const auto& set) { return set->path() == path; });
  if (same != sets_.end() && is_accessible(path)) return current_ = same->get();
  if (same != sets_.end()) sets_.erase(same);

  auto set = std::make_unique<CpSetDirectory>(path, usage_);
  if (set->create() < 0) {
    err_log("create CP set %s failed", path.c_str());
    return nullptr;
  }
  sets_.push_back(std::move(set));
  return current_ = sets_.back().get();
}

CpSetDirectory* MediaStorage::prepare_cur_set() {
  if (!is_accessible(top_)) {
    sets_.clear();
    current_ = nullptr;
  }
  if (current_ && is_accessible(current_->path())) return current_;
  std::erase_if(sets_, [this](const auto& set) { return set.get() == current_; });
  current_ = nullptr;
  return create_cp_set();
}

CpDirectory* MediaStorage::find_cp_dir(const std::string& cp_name) const {
  return current_ ? current_->find_cp_dir(cp_name) : nullptr;
}

std::shared_ptr<LogFile> MediaStorage::create_log_file(const std::string& cp_name, bool* dir_created) {
  CpSetDirectory* set = prepare_cur_set();
  CpDirectory* directory = set ? set->get_cp_dir(cp_name, dir_created) : nullptr;
  return directory ? directory->create_log_file() : nullptr;
}

std::shared_ptr<LogFile> MediaStorage::create_file(const std::string& cp_name, const std::string& name, FileType type) {
  bool created;
  CpSetDirectory* set = prepare_cur_set();
  CpDirectory* directory = set ? set->get_cp_dir(cp_name, &created) : nullptr;
  std::shared_ptr<LogFile> file = directory ? directory->create_file(name, type) : nullptr;
  if (file && type == FileType::kWcdmaIq) iq_files_.push_back(file);
  return file;
}

bool MediaStorage::remove_file(const std::shared_ptr<LogFile>& file) {
  return std::any_of(sets_.begin(), sets_.end(), [&](const auto& set) { return set->remove_file(file); });
}

int MediaStorage::check_quota(uint64_t coming) {
  const unsigned long long room = this->room(), wanted = *usage_ + coming;
  if (room == 0) return -1;
  if (wanted <= room) return 0;
  if (overwrite_ && trim(wanted - room) > 0) info_log("data large: %llu/%lluM", wanted, room >> 20);
  // Somebody may have made room by hand.
  if (*usage_ + coming > room && rescan_pause_.is_over()) {
    for (const auto& set : sets_) set->forget_missing_files();
    rescan_pause_.start();
  }
  return *usage_ + coming <= room ? 0 : -1;
}

uint64_t MediaStorage::log_file_limit() const {
  // Four CPs log at once. A fifth of the room is then always in closed files.
  return overwrite_ ? std::min<uint64_t>(max_log_file_size_, room() / 5) : max_log_file_size_;
}

// What the files may take together.
uint64_t MediaStorage::room() const {
  const uint64_t quota = quota_ == 0 ? UINT64_MAX : quota_;
  struct statvfs disk;
  if (!overwrite_ || statvfs(platform::DevicePath(top_).c_str(), &disk) != 0) return quota;
  const uint64_t all = *usage_ + uint64_t{disk.f_bavail} * disk.f_frsize;
  return all < 2 * kReserve ? 0 : std::min(quota, all - kReserve);
}

int MediaStorage::make_top_dir() {
  if (make_parent_ && make_folder(parent_) < 0) {
    err_log("create parent dir error");
    return -1;
  }
  if (make_folder(top_) < 0) {
    err_log("create top dir error");
    return -1;
  }
  return 0;
}

uint64_t MediaStorage::trim(uint64_t wanted) {
  uint64_t freed = trim_iq_files(wanted, false);
  for (auto set = sets_.begin(); set != sets_.end() && freed < wanted;) {
    if (set->get() == current_) {
      ++set;
      continue;
    }
    freed += (*set)->trim(wanted - freed, is_any);
    if ((*set)->empty()) {
      remove_tree((*set)->path());
      set = sets_.erase(set);
    } else {
      ++set;
    }
  }
  if (freed < wanted && current_) freed += current_->trim(wanted - freed, is_spare);
  if (freed < wanted) freed += trim_iq_files(wanted - freed, true);
  // The first and last logs of several CPs can take all the room: then they go too, or logging would end for good.
  if (freed < wanted && current_) freed += current_->trim(wanted - freed, is_log);
  return freed;
}

// I/Q captures are far larger than logs, so they go first. The newest one stays as long as the logs can do with the
// rest.
uint64_t MediaStorage::trim_iq_files(uint64_t wanted, bool newest_too) {
  uint64_t freed = 0;
  std::erase_if(iq_files_, [](const auto& file) { return file.expired(); });
  for (size_t i = 0; i < iq_files_.size() && freed < wanted; ++i) {
    const std::shared_ptr<LogFile> file = iq_files_[i].lock();
    const bool stays = i + 1 == iq_files_.size() && !newest_too && (quota_ == 0 || file->size() < quota_);
    if (file->is_open() || stays || !remove_file(file)) continue;
    freed += file->size();
  }
  return freed;
}

}  // namespace cplogd
