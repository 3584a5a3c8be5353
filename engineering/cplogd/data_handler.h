#pragma once

#include <array>
#include <string_view>

#include "engineering/cplogd/multiplexer.h"

namespace cplogd {

// A connection that collects what it receives.
class DataHandler : public FdHandler {
 public:
  void process(int events) override;

 protected:
  using FdHandler::FdHandler;

  // New bytes are in received(). Must leave room for more.
  virtual void process_data() = 0;
  // Both may destroy this object.
  virtual void process_conn_closed() = 0;
  virtual void process_conn_error(int error) = 0;

  std::string_view received() const { return {buffer_.data(), length_}; }
  bool is_full() const { return length_ == buffer_.size(); }
  void drop(size_t count);  // the first bytes received

 private:
  std::array<char, 256> buffer_;
  size_t length_ = 0;
};

}  // namespace cplogd
