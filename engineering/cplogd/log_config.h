#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "engineering/cplogd/cp_type.h"

namespace cplogd {

// The daemon's own configuration: the command line and the file tarn_modem.conf, which is written back when a request
// changes something. The file has one setting on a line:
//   minidump enable|disable internal|external
//   log_file_size N     data_log_size N     sd_log_size N        (MiB)
//   log_overwrite enable|disable
//   iq CP [GSM] [WCDMA]
//   stream CP on|off SIZE LEVEL
// Loop thread only.
class LogConfig {
 public:
  struct ConfigEntry {
    CpType type = CT_UNKNOWN;
    bool enabled = false;
    uint32_t size = 0;   // without effect, only kept
    uint32_t level = 0;  // likewise
  };

  // 0 or -1: an option that it doesn't know, or no file to read, not even the system's default.
  int read_config(int argc, char** argv);
  int save();  // 0 or -1
  bool dirty() const { return dirty_; }

  // SIZE and LEVEL must be numbers. A CP that `find_type` doesn't know leaves CT_UNKNOWN in the entry. 0 or -1.
  static int parse_stream_line(std::string_view arguments, CpType (*find_type)(std::string_view), ConfigEntry* entry);

  const std::vector<ConfigEntry>& stream_entries() const { return streams_; }
  CpType wan_modem_type() const { return wan_modem_type_; }
  const std::string& external_path() const { return external_path_; }  // empty: to be found
  bool use_tarn_dir() const { return use_tarn_dir_; }
  bool md_enabled() const { return md_enabled_; }
  bool md_int_stor() const { return md_int_stor_; }
  uint32_t log_file_size() const { return log_file_size_; }
  uint32_t data_log_size() const { return data_log_size_; }
  uint32_t sd_log_size() const { return sd_log_size_; }
  bool log_overwrite() const { return log_overwrite_; }
  bool wcdma_iq_enabled(CpType type) const;

  void set_stream_enabled(CpType type, bool enabled);
  void set_md_enabled(bool enabled) { set(&md_enabled_, enabled); }
  void set_md_int_stor(bool internal) { set(&md_int_stor_, internal); }
  void set_log_file_size(uint32_t mib) { set(&log_file_size_, mib); }
  void set_data_log_size(uint32_t mib) { set(&data_log_size_, mib); }
  void set_sd_log_size(uint32_t mib) { set(&sd_log_size_, mib); }
  void set_log_overwrite(bool overwrite) { set(&log_overwrite_, overwrite); }
  void set_wcdma_iq(CpType type, bool enabled);

  // Files beyond 4 GiB cannot be counted, and none at all would hold no log.
  static bool is_log_file_size(uint32_t mib) { return mib >= 1 && mib <= 4095; }

 private:
  struct IqEntry {
    CpType type;
    bool gsm;
    bool wcdma;
  };

  int parse_cmd_line(int argc, char** argv);
  int parse_line(std::string_view keyword, std::string_view arguments);
  int parse_stream_line(std::string_view arguments);
  int parse_iq_line(std::string_view arguments);
  void propget_wan_modem_type();

  template <typename Value>
  void set(Value* field, Value value) {
    dirty_ |= *field != value;
    *field = value;
  }

  bool dirty_ = false;
  std::string external_path_;
  bool use_tarn_dir_ = false;
  bool md_enabled_ = false;
  bool md_int_stor_ = false;
  uint32_t log_file_size_ = 5;
  uint32_t data_log_size_ = 25;
  uint32_t sd_log_size_ = 250;
  bool log_overwrite_ = true;
  std::vector<ConfigEntry> streams_;
  std::vector<IqEntry> iqs_;
  CpType wan_modem_type_ = CT_UNKNOWN;
};

}  // namespace cplogd
