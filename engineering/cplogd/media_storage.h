#pragma once

#include <cstdint>
#include <map>
#include <memory>
#include <optional>
#include <string>
#include <tuple>
#include <vector>

#include "engineering/cplogd/cp_set_directory.h"
#include "engineering/cplogd/pause.h"

namespace cplogd {

// One medium: its log sets under TOP = PARENT/modem_log, and how much they may take. A new set begins whenever logging
// begins on the medium. Recordings (memory dumps and I/Q captures) can be larger than all logs may be, and somebody
// waits for them: the newest dump and the newest capture of each CP come on top of the quota, and go only when the disk
// has no room for logs beside them. Loop thread only.
class MediaStorage {
 public:
  void set_quota(uint64_t bytes) { quota_ = bytes; }  // 0 is none
  void set_max_log_file_size(uint32_t bytes) { max_log_file_size_ = bytes; }
  void set_overwrite(bool overwrite) { overwrite_ = overwrite; }  // may old files be deleted for new ones?

  // How long a log may become: where there is little room, shorter than was set, so that some are always closed.
  uint64_t log_file_limit() const;

  // Lists what is on the medium: 0 or -1. `make_parent`: the parent may have to be made as well.
  int init(const std::string& parent, bool make_parent);
  bool is_initialized() const { return initialized_; }
  const std::string& top_dir() const { return top_; }
  void forget();  // the medium is gone
  void clear();   // deletes all sets

  // The new current set, or null.
  CpSetDirectory* create_cp_set();
  // The current set; a new one when that is gone from the disk.
  CpSetDirectory* prepare_cur_set();
  // Null when there is none or the CP has no directory in it.
  CpDirectory* find_cp_dir(const std::string& cp_name) const;

  // Null on failure. `is_first` tells whether it is the only log in its directory.
  std::shared_ptr<LogFile> create_log_file(const std::string& cp_name, bool* is_first);
  std::shared_ptr<LogFile> create_file(const std::string& cp_name, const std::string& name, FileType type);
  bool remove_file(const std::shared_ptr<LogFile>& file);  // false when it is not on this medium

  // Makes room for `coming` bytes more, by deleting old files where that is allowed: 0, or -1 when there is not enough.
  int check_quota(uint64_t coming = 0);

 private:
  // The newest one of each CP, type and state (is it still being written?).
  using Recordings = std::map<std::tuple<std::string, FileType, bool>, std::shared_ptr<LogFile>>;

  Recordings newest_recordings() const;
  uint64_t counted() const;
  uint64_t free_space() const;
  uint64_t room() const;
  void make_disk_room(uint64_t coming, FileType type);
  int make_top_dir();
  // The bytes freed. The newest recordings go only for a file that comes: the older of its kind first, the others last.
  uint64_t trim(uint64_t wanted, std::optional<FileType> coming);

  uint64_t quota_ = 0;
  uint32_t max_log_file_size_ = 512 << 20;
  bool overwrite_ = true;
  bool initialized_ = false;
  bool make_parent_ = false;
  std::string parent_;
  std::string top_;
  const std::shared_ptr<uint64_t> usage_ = std::make_shared<uint64_t>(0);
  std::vector<std::unique_ptr<CpSetDirectory>> sets_;  // oldest first
  CpSetDirectory* current_ = nullptr;
  std::vector<std::weak_ptr<LogFile>> recordings_;  // dumps and captures, oldest first
  Pause rescan_pause_;
};

}  // namespace cplogd
