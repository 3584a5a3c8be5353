#include "engineering/cplogd/cp_state_handler.h"

#include <errno.h>
#include <fcntl.h>

#include <utility>

#include "engineering/cplogd/daemon_log.h"
#include "engineering/cplogd/log_controller.h"

namespace cplogd {
namespace {

bool contains(std::string_view text, std::string_view word) { return text.find(word) != std::string_view::npos; }

}  // namespace

CpStateHandler::CpStateHandler(LogController& controller, const char* server)
    : DataHandler(controller.multiplexer()), controller_(controller), server_(server) {}

CpStateHandler::~CpStateHandler() { multiplexer().timers().delete_timer(retry_timer_); }

void CpStateHandler::connect() {
  has_reported_ = false;
  fd_ = connect_trusted_server(server_);
  if (fd_ >= 0) {
    refusing_ = false;
    fcntl(fd_, F_SETFL, O_NONBLOCK);
    add_events(POLLIN);
    return;
  }
  if (errno == EPERM && !std::exchange(refusing_, true)) err_log("server %s is not trusted", server_);
  connect_again();
}

void CpStateHandler::connect_again() {
  const auto wait = static_cast<unsigned>(pause_.next(has_reported_).count());
  retry_timer_ = multiplexer().timers().add_timer(wait, [this] { connect(); });
}

void CpStateHandler::process_data() {
  const std::string text(received());
  drop(text.size());
  has_reported_ = true;
  info_log("%s: %zu bytes: %s", server_, text.size(), text.c_str());
  CpType type = CT_UNKNOWN;
  const CpEvent event = parse_notify(text, &type);
  if (event != CE_NONE) controller_.process_cp_evt(type, event);
}

void CpStateHandler::process_conn_closed() {
  close_fd();
  connect_again();
}

void CpStateHandler::process_conn_error(int) { process_conn_closed(); }

// The messages are not framed: what comes in one read is searched as a whole, the worst news first.
CpStateHandler::CpEvent ModemStateHandler::parse_notify(std::string_view text, CpType* type) const {
  *type = CT_WAN_MODEM;
  if (contains(text, "Modem Assert")) return CE_ASSERT;
  if (contains(text, "Modem Alive")) return CE_ALIVE;
  if (contains(text, "Modem Blocked")) return CE_BLOCKED;
  return CE_NONE;
}

CpStateHandler::CpEvent IntWcnStateHandler::parse_notify(std::string_view text, CpType* type) const {
  *type = CT_WCN;
  if (contains(text, "WCN-CP2-ALIVE")) return CE_ALIVE;
  if (contains(text, "WCN-CP2-EXCEPTION")) return CE_ASSERT;
  return CE_NONE;
}

}  // namespace cplogd
