#include "engineering/cplogd/chip_log_handlers.h"

#include "engineering/cplogd/daemon_log.h"

namespace cplogd {

int IntWcnLogHandler::start_dump(const tm& time) {
  const std::shared_ptr<LogFile> file =
      storage().create_file(name() + "_memory_" + time_stamp(time) + ".mem", FileType::kMemoryDump);
  if (!file) {
    info_log("create dump mem file failed");
    return RR_FAILED;
  }
  const int result = file->copy("/proc/cpwcn/mem");
  file->close();
  if (result == 0) return RR_OK;
  info_log("save dump error");
  storage().remove_file(file);
  return RR_FAILED;
}

}  // namespace cplogd
