#pragma once

#include <time.h>

#include <functional>
#include <memory>
#include <string>
#include <utility>
#include <vector>

#include "engineering/cplogd/cp_storage.h"
#include "engineering/cplogd/cp_type.h"
#include "engineering/cplogd/data_consumer.h"
#include "engineering/cplogd/wcdma_iq_manager.h"

namespace cplogd {

class ClientHandler;
class LogController;

// Results of requests, as the control socket numbers them.
enum RequestResult {
  RR_STARTED = 1,
  RR_OK = 0,
  RR_FAILED = -1,
  RR_BUSY = -2,
  RR_NOT_ENABLED = -3,
  RR_SLEEP_LOG_REFUSED = -4,
  RR_RING_BUFFER_REFUSED = -5,
  RR_NOT_WORKING = -6,
  RR_NO_HANDLER = -7,
};

// Serves one CP: writes what its log device gives into its log files, saves what there is to save when the CP asserts,
// and runs the transactions (sleep log, ring buffer) that clients ask for. The descriptor is the log device's; while it
// cannot be opened, it is tried every 3 seconds. Loop thread only.
class LogPipeHandler : public FdHandler {
 public:
  // After an assert nothing is read until the CP is alive again, unless it resets itself.
  enum WorkState { CWS_NOT_WORKING = 0, CWS_WORKING = 1, CWS_DUMP = 2, CWS_SAVE_SLEEP_LOG = 3, CWS_SAVE_RINGBUF = 4 };

  // `read_size` is the most that one read of the log device brings.
  LogPipeHandler(LogController& controller, CpType type, size_t read_size = 32768);
  ~LogPipeHandler() override;
  void process(int events) override;

  const std::string& name() const { return name_; }  // as in the configuration; also its directory's name
  CpType type() const { return type_; }
  bool enabled() const { return enabled_; }
  bool is_busy() const { return work_state_ > CWS_WORKING; }  // with a dump or a transaction

  void set_devices(CpDevices devices) { devices_ = std::move(devices); }

  virtual void start() { start_logging(); }
  // Ends a dump or a transaction too.
  virtual void stop() { stop_logging(); }
  void flush();

  void process_alive();
  void process_assert(bool save_md);

  // RR_STARTED, then the client gets the result by notify_trans_result and must last until then; or the reason why not.
  int save_sleep_log(ClientHandler& client);
  int save_ring_buf(ClientHandler& client);

  void enable_wcdma_iq() { save_wcdma_iq_ = true; }
  int disable_wcdma_iq();  // RR_OK, or RR_FAILED when logging is off
  // Around the clearing of all logs.
  void pause_wcdma_iq();
  void resume_wcdma_iq();

 protected:
  using ConsumerMaker =
      std::function<std::unique_ptr<DataConsumer>(DiagDeviceHandler&, DataConsumer::ResultCallback callback)>;

  void start_logging();
  void stop_logging();
  // Saves the CP's memory after an assert at that time. RR_STARTED when it goes on by itself (start_consumer), RR_OK
  // when all is saved, else RR_FAILED.
  virtual int start_dump(const tm& time) = 0;
  // Has a consumer talk to the CP's diag device, in that work state until its result is there. RR_STARTED or RR_FAILED.
  int start_consumer(WorkState state, const ConsumerMaker& make_consumer);
  // Writes what one read gave into the log.
  virtual void save_log(const uint8_t* data, size_t size);

  LogController& controller() const { return controller_; }
  CpStorage& storage() const { return *storage_; }

 private:
  void open_device();
  void reopen_device();
  void retry_later();
  ssize_t read_device();
  void read_out();
  void close_device();

  int start_transaction(WorkState state, ClientHandler& client, const ConsumerMaker& make_consumer);
  void diag_transaction_notify(DataConsumer::LogProcResult result);
  void end_consumer(int result);

  LogController& controller_;
  const CpType type_;
  const std::string name_;
  std::vector<uint8_t> buffer_;
  CpDevices devices_;
  bool enabled_ = false;
  bool save_wcdma_iq_ = false;
  WorkState work_state_ = CWS_WORKING;
  bool device_works_ = false;  // has given data since it was opened
  TimerManager::TimerHandle reopen_timer_ = 0;

  const std::unique_ptr<CpStorage> storage_;
  WcdmaIqManager iq_manager_;
  // The dump or the transaction that is running, and who waits for it.
  std::unique_ptr<DiagDeviceHandler> diag_;
  std::unique_ptr<DataConsumer> consumer_;
  ClientHandler* client_ = nullptr;
};

}  // namespace cplogd
