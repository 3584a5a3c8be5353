#include "engineering/cplogd/client_requests.h"

#include <algorithm>
#include <iterator>
#include <optional>
#include <vector>

#include "engineering/cplogd/client_handler.h"
#include "engineering/cplogd/daemon_log.h"
#include "engineering/cplogd/log_controller.h"
#include "engineering/cplogd/text.h"

namespace cplogd {
namespace {

const std::string kOk = "OK\n";

std::string ok_reply(const std::string& value) { return "OK " + value + "\n"; }

// One request being carried out: who asks, the keyword, and the arguments that are left.
struct Request {
  LogController& controller;
  ClientHandler& client;
  const char* keyword;
  std::string_view arguments;

  std::string_view next() { return next_token(arguments); }
  bool has_more() { return !next().empty(); }
  std::string invalid(const char* fault) const {
    info_log("%s %s", keyword, fault);
    return error_reply(RE_INVALID_ARGUMENT);
  }
};

std::string flush(Request request) {
  if (request.has_more()) return error_reply(RE_UNKNOWN_REQUEST);
  request.controller.flush();
  return kOk;
}

std::string tarnctl(Request request) {
  const std::string_view command = request.next();
  if (command == "clear") {
    info_log("remove CP log");
    return result_reply(request.controller.clear_logs());
  }
  if (command == "reload") {
    info_log("reload tarn.conf");
    return result_reply(request.controller.reload_tarn_conf());
  }
  return error_reply(RE_UNKNOWN_REQUEST);
}

template <void (LogController::*Change)(const std::vector<CpType>&)>
std::string change_logs(Request request) {
  info_log("%s %s", request.keyword, std::string(request.arguments).c_str());
  std::vector<CpType> types;
  for (std::string_view name; !(name = request.next()).empty();) {
    const CpType type = cp_type_of_control_name(name);
    if (type == CT_UNKNOWN) return request.invalid("invalid CP type");
    if (std::count(types.begin(), types.end(), type)) return request.invalid("duplicate CP type");
    if (types.size() == 5) return request.invalid("too many CP types");
    types.push_back(type);
  }
  if (types.empty()) return request.invalid("no CP type");
  (request.controller.*Change)(types);
  return kOk;
}

// A carriage return before the line end counts as an argument of the mini dump's requests, and of no others.
bool has_only_spaces(std::string_view text) { return text.find_first_not_of(" \t") == std::string_view::npos; }

template <bool Enable>
std::string enable_md(Request request) {
  if (!has_only_spaces(request.arguments)) return request.invalid("extra parameter");
  request.controller.enable_md(Enable);
  return kOk;
}

std::string mini_dump(Request request) {
  if (!has_only_spaces(request.arguments)) return request.invalid("extra parameter");
  return error_reply(RE_FAILED);  // the modem offers none on request
}

template <bool Subscribe>
std::string subscribe(Request request) {
  const CpType type = cp_type_of_control_name(request.next());
  if (type == CT_UNKNOWN) return request.invalid("invalid CP type");
  const std::string_view event = request.next();
  if (event.empty()) return request.invalid("no <event>");
  if (event != "DUMP") return request.invalid("invalid <event>");
  if (request.has_more()) return request.invalid("more params than expected");
  request.client.subscribe(type, Subscribe);
  return kOk;
}

template <ClientHandler::Transaction Type>
std::string start_transaction(Request request) {
  info_log("%s", request.keyword);
  const std::string_view name = request.next();
  if (name.empty()) return request.invalid("no CP");
  const CpType type = cp_type_of_control_name(name);
  if (type == CT_UNKNOWN) return request.invalid("unknown CP");
  if (request.has_more()) return request.invalid("extra parameter");
  LogPipeHandler* handler = request.controller.find_handler(type);
  if (!handler) return request.invalid("CP without log");
  const int result = request.client.start_transaction(Type, *handler);
  if (result == RR_STARTED) return "";
  info_log(Type == ClientHandler::CTT_SAVE_SLEEP_LOG ? "Save sleep log error %d" : "Save ringbuf error %d", result);
  return result_reply(result);
}

template <bool Enable>
std::string enable_iq(Request request) {
  const CpType type = cp_type_of_control_name(request.next());
  if (type == CT_UNKNOWN) return request.invalid("invalid CP type");
  const std::string_view iq_type = request.next();
  if (iq_type.empty() && Enable) return request.invalid("no I/Q type");
  if (!iq_type.empty() && iq_type != "WCDMA") return request.invalid("unknown I/Q type");
  if (request.has_more()) return request.invalid("extra parameter");
  return result_reply(Enable ? request.controller.enable_wcdma_iq(type) : request.controller.disable_wcdma_iq(type));
}

std::string get_log_state(Request request) {
  const std::string_view name = request.next();
  if (name.empty()) return request.invalid("no CP");
  const CpType type = cp_type_of_control_name(name);
  if (type == CT_UNKNOWN) return error_reply(RE_UNKNOWN_CP_STATE);
  return ok_reply(request.controller.is_log_enabled(type) ? "ON" : "OFF");
}

template <void (LogController::*Set)(uint32_t), bool (*IsValid)(uint32_t) = nullptr>
std::string set_size(Request request) {
  const std::string_view token = request.next();
  if (token.empty()) return request.invalid("no param");
  const std::optional<uint32_t> size = parse_decimal(token);
  if (!size || (IsValid && !IsValid(*size))) return request.invalid("invalid size");
  if (request.has_more()) return request.invalid("invalid param");
  info_log("%s %u", request.keyword, *size);
  (request.controller.*Set)(*size);
  return kOk;
}

template <uint32_t (LogConfig::*Get)() const>
std::string get_size(Request request) {
  if (request.has_more()) return request.invalid("invalid param");
  const uint32_t size = (request.controller.config().*Get)();
  info_log("%s %u", request.keyword, size);
  return ok_reply(std::to_string(size));
}

std::string set_md_stor_pos(Request request) {
  const std::string_view token = request.next();
  if (token.empty()) return request.invalid("no param");
  const bool internal = token.starts_with("INTERNAL");
  info_log("SET_MD_STOR_POS: %s.", internal ? "INTERNAL" : "EXTERNAL");
  request.controller.set_md_int_stor(internal);
  return kOk;
}

std::string get_md_stor_pos(Request request) {
  if (request.has_more()) return request.invalid("invalid param");
  const char* position = request.controller.config().md_int_stor() ? "INTERNAL" : "EXTERNAL";
  info_log("GET_MD_STOR_POS %s.", position);
  return ok_reply(position);
}

template <bool Enable>
std::string enable_log_overwrite(Request request) {
  if (request.has_more()) return request.invalid("invalid param");
  request.controller.set_log_overwrite(Enable);
  return kOk;
}

std::string get_log_overwrite(Request request) {
  if (request.has_more()) return request.invalid("invalid param");
  const char* state = request.controller.config().log_overwrite() ? "ENABLE" : "DISABLE";
  info_log("GET_LOG_OVERWRITE %s", state);
  return ok_reply(state);
}

constexpr struct {
  const char* keyword;
  std::string (*carry_out)(Request);
} kRequests[] = {
    {"FLUSH", flush},
    {"tarnctl", tarnctl},
    {"ENABLE_LOG", change_logs<&LogController::enable_log>},
    {"DISABLE_LOG", change_logs<&LogController::disable_log>},
    {"ENABLE_MD", enable_md<true>},
    {"DISABLE_MD", enable_md<false>},
    {"MINI_DUMP", mini_dump},
    {"SUBSCRIBE", subscribe<true>},
    {"UNSUBSCRIBE", subscribe<false>},
    {"SAVE_SLEEP_LOG", start_transaction<ClientHandler::CTT_SAVE_SLEEP_LOG>},
    {"SAVE_RINGBUF", start_transaction<ClientHandler::CTT_SAVE_RINGBUF>},
    {"ENABLE_IQ", enable_iq<true>},
    {"DISABLE_IQ", enable_iq<false>},
    {"GET_LOG_STATE", get_log_state},
    {"SET_LOG_FILE_SIZE", set_size<&LogController::set_log_file_size, LogConfig::is_log_file_size>},
    {"GET_LOG_FILE_SIZE", get_size<&LogConfig::log_file_size>},
    {"SET_DATA_MAX_SIZE", set_size<&LogController::set_data_part_size>},
    {"GET_DATA_MAX_SIZE", get_size<&LogConfig::data_log_size>},
    {"SET_SD_MAX_SIZE", set_size<&LogController::set_sd_size>},
    {"GET_SD_MAX_SIZE", get_size<&LogConfig::sd_log_size>},
    {"SET_MD_STOR_POS", set_md_stor_pos},
    {"GET_MD_STOR_POS", get_md_stor_pos},
    {"ENABLE_LOG_OVERWRITE", enable_log_overwrite<true>},
    {"DISABLE_LOG_OVERWRITE", enable_log_overwrite<false>},
    {"GET_LOG_OVERWRITE", get_log_overwrite},
};

}  // namespace

std::string error_reply(RequestError error) { return "ERROR " + std::to_string(error) + "\n"; }

std::string result_reply(int result) {
  if (result == RR_OK) return kOk;
  return error_reply(result < RR_OK && result >= RR_NOT_WORKING ? RequestError(2 - result) : RE_FAILED);
}

std::string process_request(LogController& controller, ClientHandler& client, std::string_view line) {
  const std::string_view keyword = next_token(line);
  if (keyword.empty()) return "";
  const auto request = std::find_if(std::begin(kRequests), std::end(kRequests),
                                    [&](const auto& other) { return other.keyword == keyword; });
  if (request != std::end(kRequests)) return request->carry_out({controller, client, request->keyword, line});
  info_log("unknown request");
  return error_reply(RE_UNKNOWN_REQUEST);
}

}  // namespace cplogd
