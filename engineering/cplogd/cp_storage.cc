#include "engineering/cplogd/cp_storage.h"

#include "engineering/cplogd/storage_manager.h"

namespace cplogd {

CpStorage::CpStorage(StorageManager& manager, std::string cp_name) : manager_(manager), cp_name_(std::move(cp_name)) {
  manager_.storages_.push_back(this);
}

CpStorage::~CpStorage() {
  close();
  std::erase(manager_.storages_, this);
}

ssize_t CpStorage::write(const void* data, size_t size) {
  MediaStorage* medium = prepare_medium(Medium::kCurrent);
  if (!medium) return -1;
  if (log_ && !log_->exists()) {
    log_->close();
    if (CpDirectory* directory = medium->find_cp_dir(cp_name_)) directory->file_removed(log_);
    log_.reset();
  }
  if (!log_ && start_log_file(*medium) < 0) return -1;
  if (quota_exceeded_ && medium->check_quota() < 0) return -1;
  quota_exceeded_ = false;

  ssize_t taken = log_->write(data, size);
  if (taken == -2 && medium->process_disk_full() == 0) taken = log_->write(data, size);
  if (taken >= 0 && log_->size() >= medium->max_log_file_size()) close();
  if (taken == -2 || (taken >= 0 && medium->check_quota() < 0)) {
    quota_exceeded_ = true;
    flush();
  }
  return taken;
}

std::shared_ptr<LogFile> CpStorage::create_file(const std::string& name, FileType type, Medium where) {
  MediaStorage* medium = prepare_medium(where);
  return medium ? medium->create_file(cp_name_, name, type) : nullptr;
}

void CpStorage::remove_file(const std::shared_ptr<LogFile>& file) {
  file->close();
  if (!manager_.internal_.remove_file(file)) manager_.external_.remove_file(file);
}

int CpStorage::check_quota(Medium where) {
  MediaStorage* medium = prepare_medium(where);
  return medium ? medium->check_quota() : -1;
}

void CpStorage::close() {
  if (!log_) return;
  if (log_->flush() == -2 && manager_.current_ && manager_.current_->process_disk_full() == 0) log_->flush();
  log_->close();
  log_.reset();
}

int CpStorage::flush() { return log_ ? log_->flush() : 0; }

MediaStorage* CpStorage::prepare_medium(Medium medium) {
  // What a callback adds belongs beside the log file that was just made.
  if (medium == Medium::kCurrent && !in_callback_) manager_.check_media_change();
  return manager_.medium(medium);
}

int CpStorage::start_log_file(MediaStorage& medium) {
  if (CpDirectory* directory = medium.find_cp_dir(cp_name_)) directory->rotate_log_files();
  bool dir_created = false;
  log_ = medium.create_log_file(cp_name_, &dir_created);
  if (!log_) return -1;
  in_callback_ = true;
  if (dir_created && new_dir_callback_) new_dir_callback_();
  if (new_log_callback_) new_log_callback_(*log_);
  in_callback_ = false;
  return 0;
}

}  // namespace cplogd
