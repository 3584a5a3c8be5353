#pragma once

#include <array>
#include <string>

#include "engineering/cplogd/cp_type.h"
#include "engineering/cplogd/data_handler.h"

namespace cplogd {

class ClientManager;
class LogController;
class LogPipeHandler;

// One connection to the control socket. A request is a line of text and gets one line in reply, "OK", "OK VALUE" or
// "ERROR NUMBER", in the order of the requests: while a transaction runs, those behind it wait, and they are dropped
// when the client has gone by its end. Loop thread only.
class ClientHandler : public DataHandler {
 public:
  enum Transaction { CTT_SAVE_SLEEP_LOG, CTT_SAVE_RINGBUF };

  ClientHandler(LogController& controller, ClientManager& manager, int fd);
  ~ClientHandler() override;

  // RR_STARTED, or the reason why not. The client's further requests wait until the result is there.
  int start_transaction(Transaction type, LogPipeHandler& handler);
  // The log handler's word that the transaction has ended: 0 or the negative result.
  void notify_trans_result(int result);

  void subscribe(CpType type, bool on) { subscriptions_[type] = on; }
  bool is_subscribed(CpType type) const { return subscriptions_[type]; }
  bool send_line(const std::string& line);  // false when the client has gone

 protected:
  void process_data() override;
  void process_conn_closed() override;
  void process_conn_error(int error) override;

 private:
  LogController& controller_;
  ClientManager& manager_;
  std::array<bool, kCpTypes> subscriptions_ = {};
  bool skip_line_ = false;  // the rest of a line that was too long
  bool executing_ = false;  // a transaction, of this kind
  Transaction transaction_ = CTT_SAVE_SLEEP_LOG;
  TimerManager::TimerHandle resume_timer_ = 0;
};

}  // namespace cplogd
