#pragma once

#include "engineering/cplogd/log_pipe_handler.h"

namespace cplogd {

// The connectivity chip (Wi-Fi, Bluetooth, FM). The kernel shows its memory after an assert.
class IntWcnLogHandler : public LogPipeHandler {
 public:
  using LogPipeHandler::LogPipeHandler;

 protected:
  int start_dump(const tm& time) override;
};

class GnssChipLogHandler : public LogPipeHandler {
 public:
  using LogPipeHandler::LogPipeHandler;

 protected:
  int start_dump(const tm&) override { return RR_FAILED; }  // it has none
};

}  // namespace cplogd
