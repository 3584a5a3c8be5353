#include "engineering/cplogd/client_handler.h"

#include <errno.h>
#include <sys/socket.h>

#include <utility>

#include "engineering/cplogd/client_manager.h"
#include "engineering/cplogd/client_requests.h"
#include "engineering/cplogd/daemon_log.h"
#include "engineering/cplogd/log_controller.h"

namespace cplogd {

ClientHandler::ClientHandler(LogController& controller, ClientManager& manager, int fd)
    : DataHandler(controller.multiplexer(), fd), controller_(controller), manager_(manager) {}

ClientHandler::~ClientHandler() { multiplexer().timers().delete_timer(resume_timer_); }

bool ClientHandler::send_line(const std::string& line) {
  return send(fd_, line.data(), line.size(), MSG_NOSIGNAL) >= 0 || errno != EPIPE;
}

void ClientHandler::process_data() {
  // A transaction makes the requests behind it wait.
  while (!executing_) {
    const size_t end = received().find_first_of(std::string_view("\n\0", 2));
    if (end == std::string_view::npos) {
      if (!is_full()) return;
      if (!skip_line_) {
        info_log("request too long");
        send_line(error_reply(RE_UNKNOWN_REQUEST));
      }
      skip_line_ = true;
      drop(received().size());
      return;
    }
    const std::string line(received().substr(0, end));
    drop(end + 1);
    if (!std::exchange(skip_line_, false)) send_line(process_request(controller_, *this, line));
  }
}

int ClientHandler::start_transaction(Transaction type, LogPipeHandler& handler) {
  const int result = type == CTT_SAVE_SLEEP_LOG ? handler.save_sleep_log(*this) : handler.save_ring_buf(*this);
  if (result == RR_STARTED) {
    transaction_ = type;
    executing_ = true;
    del_events(POLLIN);
  }
  return result;
}

void ClientHandler::notify_trans_result(int result) {
  info_log("%s result %d", transaction_ == CTT_SAVE_SLEEP_LOG ? "SAVE_SLEEP_LOG" : "SAVE_RINGBUF", result);
  executing_ = false;
  const bool is_there = send_line(result_reply(result));
  add_events(POLLIN);
  // The log handler is in the middle of something: the requests that have waited go on after it. Those of a client that
  // has gone don't: others may have asked for the opposite since.
  resume_timer_ = multiplexer().timers().add_timer(0, [=, this] { is_there ? process_data() : process_conn_closed(); });
}

void ClientHandler::process_conn_closed() { manager_.process_client_disconn(*this); }

void ClientHandler::process_conn_error(int) { process_conn_closed(); }

}  // namespace cplogd
