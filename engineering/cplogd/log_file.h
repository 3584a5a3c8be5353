#pragma once

#include <sys/types.h>

#include <chrono>
#include <cstdint>
#include <functional>
#include <memory>
#include <string>
#include <utility>
#include <vector>

#include "engineering/cplogd/file_name.h"

namespace cplogd {

// One file of a CP's directory. The directory lists it; whoever writes it holds a shared_ptr too and closes it at the
// end. An open file is never trimmed. Loop thread only, but for write_data.
class LogFile {
 public:
  static constexpr size_t kBufferSize = 65536;

  // `usage` is what the medium's files take together: this one counts there for as long as it lives.
  LogFile(std::string directory, std::string name, FileType type, std::shared_ptr<uint64_t> usage, uint64_t size = 0);
  ~LogFile();
  LogFile(const LogFile&) = delete;
  LogFile& operator=(const LogFile&) = delete;

  const std::string& name() const { return name_; }
  std::string cp_name() const { return directory_.substr(directory_.rfind('/') + 1); }
  FileType type() const { return type_; }
  uint64_t size() const { return size_; }  // with what is still in the buffer
  bool is_open() const { return fd_ >= 0; }
  // When this process closed it; long ago for one that it found.
  std::chrono::steady_clock::time_point closed_at() const { return closed_at_; }
  bool exists() const;             // readable and writable
  bool fits(uint64_t size) const;  // does the disk of this open file take that much more?

  int open();  // creates it empty; 0 or -1
  // Called with the size of what write and copy are about to put on the disk.
  void set_room_maker(std::function<void(uint64_t size)> make_room) { make_room_ = std::move(make_room); }
  // Buffered. All of the data is taken or none: its size, or -1.
  ssize_t write(const void* data, size_t size);
  // Past the buffer, and not counted until update_size. For the I/Q save thread, while the loop leaves the file alone.
  ssize_t write_data(const void* data, size_t size);  // the size, or -1
  void update_size();
  // 0, or -1; then the rest stays in the buffer.
  int flush();
  void close();
  // Appends the whole of another file. 0 or -1.
  int copy(const std::string& source_path);

  // Log files begin with a number that grows with their age. 0 or -1, and the file keeps its name.
  int rotate();
  int change_name_num(unsigned number);
  unsigned number() const { return parse_file_name(name_).number; }

  int remove();  // from the disk; 0 also when it was gone already

 private:
  std::string path() const;
  void set_size(uint64_t size);

  const std::string directory_;
  std::string name_;
  const FileType type_;
  const std::shared_ptr<uint64_t> usage_;
  uint64_t size_ = 0;
  int fd_ = -1;
  std::chrono::steady_clock::time_point closed_at_;
  std::vector<uint8_t> buffer_;
  std::function<void(uint64_t)> make_room_ = [](uint64_t) {};
};

}  // namespace cplogd
