#pragma once

#include <chrono>

namespace cplogd {

// Between two tries of something that is costly and may fail for long.
class Pause {
 public:
  void start() { end_ = std::chrono::steady_clock::now() + std::chrono::seconds(2); }
  bool is_over() const { return std::chrono::steady_clock::now() >= end_; }

 private:
  std::chrono::steady_clock::time_point end_;
};

}  // namespace cplogd
