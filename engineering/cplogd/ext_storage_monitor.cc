#include "engineering/cplogd/ext_storage_monitor.h"

#include <linux/netlink.h>
#include <sys/socket.h>
#include <unistd.h>

#include <algorithm>
#include <utility>

#include "engineering/cplogd/daemon_log.h"
#include "engineering/cplogd/text.h"

namespace cplogd {

ExtStorageMonitor::ExtStorageMonitor(Multiplexer& multiplexer, Callback callback)
    : FdHandler(multiplexer), callback_(std::move(callback)) {}

int ExtStorageMonitor::init() {
  fd_ = socket(AF_NETLINK, SOCK_DGRAM | SOCK_NONBLOCK | SOCK_CLOEXEC, NETLINK_KOBJECT_UEVENT);
  if (fd_ < 0) {
    err_log("Unable to create uevent socket.");
    return -1;
  }
  sockaddr_nl address = {};
  address.nl_family = AF_NETLINK;
  address.nl_pid = getpid();
  address.nl_groups = ~0u;
  if (bind(fd_, reinterpret_cast<sockaddr*>(&address), sizeof address) != 0) {
    err_log("netlink bind err");
    close_fd();
    return -1;
  }
  add_events(POLLIN);
  return 0;
}

void ExtStorageMonitor::process(int) {
  char message[2048];
  sockaddr_nl sender = {};
  socklen_t size = sizeof sender;
  const ssize_t length = recvfrom(fd_, message, sizeof message, 0, reinterpret_cast<sockaddr*>(&sender), &size);
  if (length <= 0 || size != sizeof sender || sender.nl_pid != 0) return;  // only the kernel is believed
  if (const auto event = parse({message, static_cast<size_t>(length)})) {
    info_log("Block device:%u,%u %s event message.", event->major, event->minor, event->added ? "add" : "remove");
    callback_(*event);
  }
}

std::optional<BlockEvent> ExtStorageMonitor::parse(std::string_view message) {
  std::string_view action, subsystem;
  std::optional<uint32_t> major, minor;
  while (!message.empty()) {
    const size_t end = std::min(message.find('\0'), message.size());
    const std::string_view field = message.substr(0, end);
    message.remove_prefix(std::min(end + 1, message.size()));
    const size_t equals = field.find('=');
    if (equals == std::string_view::npos) continue;
    const std::string_view name = field.substr(0, equals), value = field.substr(equals + 1);
    if (name == "ACTION") action = value;
    if (name == "SUBSYSTEM") subsystem = value;
    if (name == "MAJOR") major = parse_decimal(value);
    if (name == "MINOR") minor = parse_decimal(value);
  }
  if (subsystem != "block" || (action != "add" && action != "remove") || !major || !minor) return std::nullopt;
  return BlockEvent{action == "add", *major, *minor};
}

}  // namespace cplogd
