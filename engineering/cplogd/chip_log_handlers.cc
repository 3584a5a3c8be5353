#include "engineering/cplogd/chip_log_handlers.h"

#include "engineering/cplogd/daemon_log.h"

namespace cplogd {

int IntWcnLogHandler::start_dump(const tm& time) {
  if (storage().save_memory(time, "/proc/cpwcn/mem")) return RR_OK;
  info_log("save dump error");
  return RR_FAILED;
}

}  // namespace cplogd
