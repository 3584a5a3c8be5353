#include "engineering/cplogd/data_handler.h"

#include <errno.h>
#include <unistd.h>

#include <algorithm>

namespace cplogd {

void DataHandler::process(int) {
  const ssize_t count = read(fd_, buffer_.data() + length_, buffer_.size() - length_);
  if (count > 0) {
    length_ += count;
    process_data();
  } else if (count == 0) {
    process_conn_closed();
  } else if (errno != EAGAIN && errno != EINTR) {
    process_conn_error(errno);
  }
}

void DataHandler::drop(size_t count) {
  std::copy(buffer_.begin() + count, buffer_.begin() + length_, buffer_.begin());
  length_ -= count;
}

}  // namespace cplogd
