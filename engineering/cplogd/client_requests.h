#pragma once

#include <string>
#include <string_view>

namespace cplogd {

class ClientHandler;
class LogController;

// The numbers of "ERROR %d". A negative result of the controller or a log handler has the number 2 - result.
enum RequestError {
  RE_UNKNOWN_REQUEST = 1,
  RE_INVALID_ARGUMENT = 2,
  RE_FAILED = 3,
  RE_UNKNOWN_CP_STATE = 9,
};

std::string error_reply(RequestError error);
std::string result_reply(int result);

// Carries out one line from the control socket. The reply with its line end; empty for a blank line and for a
// transaction whose result the client gets later.
std::string process_request(LogController& controller, ClientHandler& client, std::string_view line);

}  // namespace cplogd
