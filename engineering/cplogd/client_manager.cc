#include "engineering/cplogd/client_manager.h"

#include <cutils/sockets.h>
#include <fcntl.h>
#include <sys/socket.h>
#include <unistd.h>

#include <utility>

#include "engineering/cplogd/daemon_log.h"
#include "engineering/cplogd/log_controller.h"
#include "engineering/trusted_peers/trusted_peers.h"

namespace cplogd {
namespace {

constexpr size_t kMaxClients = 3;

}  // namespace

ClientManager::ClientManager(LogController& controller)
    : FdHandler(controller.multiplexer()), controller_(controller) {}

int ClientManager::init(const char* socket_name) {
  fd_ = socket_local_server(socket_name, ANDROID_SOCKET_NAMESPACE_ABSTRACT, SOCK_STREAM);
  if (fd_ < 0) {
    err_log("can not create server socket");
    return -1;
  }
  if (fcntl(fd_, F_SETFL, O_NONBLOCK) < 0) {
    err_log("set server socket non-block error");
    close_fd();
    return -1;
  }
  return add_events(POLLIN);
}

void ClientManager::process(int) {
  const int fd = accept4(fd_, nullptr, nullptr, SOCK_CLOEXEC);
  if (fd < 0) {
    err_log("accept error");
    return;
  }
  if (!is_client_trusted(fd)) {
    if (!std::exchange(refusing_, true)) info_log("client is not trusted");  // one may try for ever
    close(fd);
    return;
  }
  refusing_ = false;
  if (fcntl(fd, F_SETFL, O_NONBLOCK) < 0) err_log("set accepted socket to O_NONBLOCK error");
  clients_.push_back(std::make_unique<ClientHandler>(controller_, *this, fd));
  clients_.back()->add_events(POLLIN);
  info_log("new client accepted");
  if (clients_.size() >= kMaxClients) del_events(POLLIN);
}

void ClientManager::process_client_disconn(ClientHandler& client) {
  std::erase_if(clients_, [&](const std::unique_ptr<ClientHandler>& other) { return other.get() == &client; });
  info_log("client disconnected, remaining %zu clients", clients_.size());
  if (clients_.size() < kMaxClients) add_events(POLLIN);
}

void ClientManager::notify_cp_dump(CpType type, DumpEvent event) {
  const std::string line =
      std::string(event == DE_START ? "CP_DUMP_START " : "CP_DUMP_END ") + control_name(type) + "\n";
  for (const std::unique_ptr<ClientHandler>& client : clients_) {
    if (client->is_subscribed(type)) client->send_line(line);
  }
}

}  // namespace cplogd
