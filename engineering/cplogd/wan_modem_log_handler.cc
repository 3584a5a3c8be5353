#include "engineering/cplogd/wan_modem_log_handler.h"

#include <cutils/properties.h>
#include <string.h>

#include "engineering/cplogd/diag_consumers.h"
#include "engineering/cplogd/log_controller.h"

namespace cplogd {

WanModemLogHandler::WanModemLogHandler(LogController& controller, CpType type) : LogPipeHandler(controller, type) {
  storage().set_new_log_callback([this](LogFile& file) { time_stamp_.save(file); });
  storage().set_new_dir_callback([this] { save_version(); });
}

WanModemLogHandler::~WanModemLogHandler() { controller().storage_manager().remove_callback(medium_changed_); }

void WanModemLogHandler::start() {
  start_logging();
  StorageManager& manager = controller().storage_manager();
  manager.remove_callback(medium_changed_);
  medium_changed_ = manager.add_medium_changed_callback([this] { save_parsing_lib(); });
  save_parsing_lib();
}

void WanModemLogHandler::stop() {
  controller().storage_manager().remove_callback(medium_changed_);
  medium_changed_ = 0;
  stop_logging();
}

void WanModemLogHandler::save_parsing_lib() {
  const std::string top_dir = controller().storage_manager().current_top_dir();
  if (!top_dir.empty()) save_log_parsing_lib(top_dir, controller().config().wan_modem_type());
}

void WanModemLogHandler::save_version() {
  char version[PROPERTY_VALUE_MAX];
  property_get("gsm.version.baseband", version, "");
  if (!*version) return;
  const std::shared_ptr<LogFile> file = storage().create_file(name() + ".version", FileType::kVersion);
  if (!file) return;
  file->write(version, strlen(version));
  file->close();
}

int WanModemLogHandler::start_dump(const tm& time) {
  return start_consumer(CWS_DUMP, [&](DiagDeviceHandler& diag, auto callback) {
    return std::make_unique<ModemDumpConsumer>(name(), diag, storage(), std::move(callback), time,
                                               wan_modem_proc_dir(type()) + "/mem");
  });
}

std::string wan_modem_proc_dir(CpType type) {
  return type == CT_WCDMA ? "/proc/cpw" : type == CT_TD ? "/proc/cpt" : "/proc/cptl";
}

}  // namespace cplogd
