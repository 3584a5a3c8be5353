#pragma once

#include <functional>
#include <string>
#include <utility>

#include "engineering/cplogd/device_handlers.h"

namespace cplogd {

class CpStorage;

// One exchange with a modem over its diag device: asks for something, stores what comes and reports one result. The log
// handler that started it owns it and its reader; it destroys both, the consumer first, from within the result
// callback. Loop thread only.
class DataConsumer {
 public:
  enum class LogProcResult { kSuccess = 0, kFailure = 1, kSleepLogRefused = 2, kRingBufferRefused = 3 };
  using ResultCallback = std::function<void(LogProcResult)>;

  // `diag` and `storage` outlive the consumer.
  DataConsumer(std::string cp_name, DiagDeviceHandler& diag, CpStorage& storage, ResultCallback callback)
      : cp_name_(std::move(cp_name)), diag_(diag), storage_(storage), callback_(std::move(callback)) {}
  virtual ~DataConsumer() = default;
  DataConsumer(const DataConsumer&) = delete;
  DataConsumer& operator=(const DataConsumer&) = delete;

  // Sends the request. 0, or -1: then nothing is reported and the owner destroys the consumer.
  virtual int start() = 0;
  // Takes all new bytes. True: stop reading for now; the consumer and the reader may be gone.
  virtual bool process(DeviceFileHandler::DataBuffer& data) = 0;

 protected:
  // The last thing that a consumer does: it is gone when this returns.
  void report(LogProcResult result) {
    const ResultCallback callback = std::move(callback_);
    callback(result);
  }

  const std::string cp_name_;
  DiagDeviceHandler& diag_;
  CpStorage& storage_;

 private:
  ResultCallback callback_;
};

}  // namespace cplogd
