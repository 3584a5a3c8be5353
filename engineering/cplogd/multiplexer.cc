#include "engineering/cplogd/multiplexer.h"

#include <unistd.h>

#include <algorithm>

namespace cplogd {

int Multiplexer::register_fd(FdHandler& handler, int events) {
  const auto entry = find(handler);
  if (entry == entries_.end()) {
    if (entries_.size() == kMaxHandlers) return -1;
    entries_.push_back({&handler, events});
  } else if ((entry->events & events) != events) {
    entry->events |= events;
  } else {
    return 0;
  }
  dirty_ = true;
  return 0;
}

void Multiplexer::unregister_fd(FdHandler& handler, int events) {
  const auto entry = find(handler);
  if (entry == entries_.end() || !(entry->events & events)) return;
  dirty_ = true;
  entry->events &= ~events;
  if (entry->events) return;
  entries_.erase(entry);
  std::replace(handlers_.begin(), handlers_.begin() + polled_count_, &handler, static_cast<FdHandler*>(nullptr));
}

void Multiplexer::run_once() {
  if (dirty_) {
    polled_count_ = 0;
    for (const Entry& entry : entries_) {
      handlers_[polled_count_] = entry.handler;
      polled_[polled_count_++] = {entry.handler->fd(), static_cast<short>(entry.events), 0};
    }
    dirty_ = false;
  }
  const int ready = poll(polled_.data(), polled_count_, timers_.get_timeout());
  timers_.process();
  if (ready < 1) return;
  for (size_t i = 0; i < polled_count_; ++i) {
    if (polled_[i].revents && handlers_[i]) handlers_[i]->process(polled_[i].revents);
  }
}

std::vector<Multiplexer::Entry>::iterator Multiplexer::find(const FdHandler& handler) {
  return std::find_if(entries_.begin(), entries_.end(), [&](const Entry& entry) { return entry.handler == &handler; });
}

FdHandler::~FdHandler() { close_fd(); }

void FdHandler::close_fd() {
  del_events(~0);
  if (fd_ >= 0) close(fd_);
  fd_ = -1;
}

}  // namespace cplogd
