#pragma once

#include <time.h>

#include <string>

namespace cplogd {

// The files of a CP's directory. TIME is a local time, YYYY-MM-DD_hh-mm-ss.
enum class FileType {
  kOther = 0,        // found on the disk with another name
  kLog = 1,          // N-CP-TIME.log; the newest has N = 0
  kChannelInfo = 2,  // smsg_TIME.log, sbuf_TIME.log, sblock_TIME.log
  kMemoryDump = 3,   // CP_memory_TIME.dmp or .mem
  kMiniDump = 4,     // mini_dump_TIME.bin
  kVersion = 5,      // CP.version
  kRingBuffer = 6,   // CP_ringbuf_TIME.log
  kSleepLog = 7,     // CP_sleeplog_TIME.log
  kWcdmaIq = 8,      // CP_wiq_TIME.bin
};

tm local_time(time_t when = time(nullptr));
// TIME as it stands in the names.
std::string time_stamp(const tm& time);

// What the name of a file found on the disk tells. Ring buffers and sleep logs count as kOther.
struct FileNameInfo {
  FileType type = FileType::kOther;
  std::string time;     // the digits of TIME: earlier times compare less
  unsigned number = 0;  // N of a log file
};
FileNameInfo parse_file_name(const std::string& name);

}  // namespace cplogd
