#pragma once

#include <memory>
#include <vector>

#include "engineering/cplogd/client_handler.h"

namespace cplogd {

// The control socket: accepts up to 3 clients at a time, the others wait. Its clients can have the modem's traffic
// recorded and all logs deleted, so they must be trusted. Owns the connections. Loop thread only.
class ClientManager : public FdHandler {
 public:
  enum DumpEvent { DE_START, DE_END };

  explicit ClientManager(LogController& controller);

  int init(const char* socket_name);  // 0 or -1
  void process(int events) override;
  void process_client_disconn(ClientHandler& client);  // destroys it

  // Tells the clients that subscribed to the dumps of this CP.
  void notify_cp_dump(CpType type, DumpEvent event);

 private:
  LogController& controller_;
  bool refusing_ = false;  // the last client was a stranger
  std::vector<std::unique_ptr<ClientHandler>> clients_;
};

}  // namespace cplogd
