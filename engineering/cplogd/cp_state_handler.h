#pragma once

#include <string>
#include <string_view>

#include "engineering/cplogd/cp_type.h"
#include "engineering/cplogd/data_handler.h"
#include "engineering/trusted_peers/trusted_peers.h"

namespace cplogd {

class LogController;

// Listens to the daemon that watches a CP and passes on what it reports. Connects again whenever it has to. Loop thread
// only.
class CpStateHandler : public DataHandler {
 public:
  enum CpEvent { CE_NONE, CE_ASSERT, CE_BLOCKED, CE_ALIVE };

  CpStateHandler(LogController& controller, const char* server);
  ~CpStateHandler() override;

  void connect();

 protected:
  virtual CpEvent parse_notify(std::string_view text, CpType* type) const = 0;

  void process_data() override;
  void process_conn_closed() override;
  void process_conn_error(int error) override;

 private:
  void connect_again();

  LogController& controller_;
  const char* server_;
  bool has_reported_ = false;  // since it was connected
  bool refusing_ = false;      // the last server was a stranger
  ReconnectPause pause_;
  TimerManager::TimerHandle retry_timer_ = 0;
};

class ModemStateHandler : public CpStateHandler {
 public:
  explicit ModemStateHandler(LogController& controller) : CpStateHandler(controller, "cpstated") {}

 protected:
  CpEvent parse_notify(std::string_view text, CpType* type) const override;
};

class IntWcnStateHandler : public CpStateHandler {
 public:
  explicit IntWcnStateHandler(LogController& controller) : CpStateHandler(controller, "radiod") {}

 protected:
  CpEvent parse_notify(std::string_view text, CpType* type) const override;
};

}  // namespace cplogd
