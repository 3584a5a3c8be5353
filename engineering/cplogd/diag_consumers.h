#pragma once

#include <time.h>

#include <memory>
#include <span>
#include <string>

#include "engineering/cplogd/data_consumer.h"
#include "engineering/cplogd/diag_frame.h"
#include "engineering/cplogd/log_file.h"
#include "engineering/cplogd/storage_manager.h"

namespace cplogd {

// What the exchanges share: the file that they fill, 3 seconds of patience with the modem, and the end when the medium
// is removed.
class FileConsumer : public DataConsumer {
 public:
  using DataConsumer::DataConsumer;
  ~FileConsumer() override;

 protected:
  // Creates the file and sends the request. 0, or -1 and there is no file.
  int begin(const std::string& file_name, FileType type, std::span<const uint8_t> request);
  void restart_timer();
  // Closes the file, and deletes it when it is not to be kept. Nothing more happens by itself afterwards.
  void end(bool keep_file);
  virtual void read_timeout() = 0;
  virtual void give_up();  // keeps what there is and reports a failure

  std::shared_ptr<LogFile> file_;
  DiagDecoder decoder_;

 private:
  TimerManager::TimerHandle timer_ = 0;
  StorageManager::CallbackHandle medium_removed_ = 0;
};

// The memory dump of a modem after an assert. `time` is that of the assert (local); `memory_file` is what is copied
// when the modem sends no complete dump ("/proc/cpw/mem").
class ModemDumpConsumer : public FileConsumer {
 public:
  ModemDumpConsumer(std::string cp_name, DiagDeviceHandler& diag, CpStorage& storage, ResultCallback callback,
                    const tm& time, std::string memory_file);
  int start() override;
  bool process(DeviceFileHandler::DataBuffer& data) override;

 private:
  void read_timeout() override;
  void give_up() override;  // copies the memory file instead

  const tm time_;
  const std::string memory_file_;
};

// Logs that a CP keeps itself and sends in messages of one type.
class CpLogConsumer : public FileConsumer {
 public:
  int start() override;
  bool process(DeviceFileHandler::DataBuffer& data) override;

 protected:
  struct Kind {
    uint8_t message_type;
    FileType file_type;
    const char* file_part;  // of the file's name
    const char* text;       // in log lines
    LogProcResult refused;
  };
  CpLogConsumer(const Kind& kind, std::string cp_name, DiagDeviceHandler& diag, CpStorage& storage,
                ResultCallback callback)
      : FileConsumer(std::move(cp_name), diag, storage, std::move(callback)), kind_(kind) {}

 private:
  void read_timeout() override;

  const Kind kind_;
};

class CpRingBufConsumer : public CpLogConsumer {
 public:
  CpRingBufConsumer(std::string cp_name, DiagDeviceHandler& diag, CpStorage& storage, ResultCallback callback)
      : CpLogConsumer({58, FileType::kRingBuffer, "_ringbuf_", "ring buffer", LogProcResult::kRingBufferRefused},
                      std::move(cp_name), diag, storage, std::move(callback)) {}
};

class CpSleepLogConsumer : public CpLogConsumer {
 public:
  CpSleepLogConsumer(std::string cp_name, DiagDeviceHandler& diag, CpStorage& storage, ResultCallback callback)
      : CpLogConsumer({59, FileType::kSleepLog, "_sleeplog_", "sleep log", LogProcResult::kSleepLogRefused},
                      std::move(cp_name), diag, storage, std::move(callback)) {}
};

}  // namespace cplogd
