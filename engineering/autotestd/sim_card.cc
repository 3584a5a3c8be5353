#include <errno.h>
#include <fcntl.h>
#include <poll.h>
#include <string.h>
#include <termios.h>
#include <unistd.h>

#include <algorithm>
#include <chrono>

#include "engineering/autotestd/commands.h"
#include "engineering/autotestd/daemon_log.h"
#include "platform/device.h"

// Command 9: asks the modem whether a SIM card is in a slot.
namespace autotestd {
namespace {

constexpr char kQuery[] = "AT+EUICC?\r\n";
constexpr int kFirstChannel = 13;  // that of slot 0
constexpr auto kTimeout = std::chrono::milliseconds(1000);

enum SimError { kNoAnswer = -1, kChannelError = -2, kReadError = -3, kNoCard = -4, kNoState = -5 };

// One of these devices is there, as the modem's type has it.
int openChannel(int slot) {
  constexpr struct {
    const char* device;
    const char* name;
  } kModems[] = {{"W", "w"}, {"T", "t"}, {"TL", "tl"}, {"LF", "lf"}, {"L", "l"}};
  for (const auto& modem : kModems) {
    const std::string path = std::string("/dev/CHNPTY") + modem.device + std::to_string(kFirstChannel + slot);
    const int fd = open(platform::DevicePath(path).c_str(), O_RDWR | O_NOCTTY | O_CLOEXEC);
    if (fd >= 0) return fd;
    logError("open %s %s fail: %s", modem.name, path.c_str(), strerror(errno));
  }
  return -1;
}

// True once the line that ends every answer is there.
bool isComplete(const std::string& answer) {
  return answer.find("\nOK") != answer.npos || answer.find("ERROR") != answer.npos;
}

// Reads until the answer ends or the time is over; what came by then counts. 0 or a SimError.
int readAnswer(int channel, std::string* answer) {
  const auto deadline = std::chrono::steady_clock::now() + kTimeout;
  while (!isComplete(*answer) && answer->size() < 4096) {
    const auto left = std::chrono::ceil<std::chrono::milliseconds>(deadline - std::chrono::steady_clock::now());
    pollfd wait = {channel, POLLIN, 0};
    errno = 0;
    const int result = poll(&wait, 1, std::max<int>(left.count(), 0));
    if (result < 0) logError("poll() error: %s", strerror(errno));
    if (result == 0) logWarning("poll() timeout: %d ms", static_cast<int>(kTimeout.count()));
    if (result <= 0) return answer->empty() ? kNoAnswer : 0;
    if (wait.revents & (POLLERR | POLLHUP | POLLNVAL)) {
      logError("poll() returned  success (%d), but with an unexpected revents bitmask: %#x", result, wait.revents);
      return kChannelError;
    }
    char bytes[64];
    const ssize_t count = read(channel, bytes, sizeof bytes);
    if (count <= 0) {
      logError("read fail: %s", strerror(errno));
      return kReadError;
    }
    answer->append(bytes, count);
  }
  logInfo("read OK: %s", answer->c_str());
  return 0;
}

// The digit behind "EUICC" in the same line: the echo of the command has none. 0 and 1 mean a card.
int judgeAnswer(const std::string& answer) {
  constexpr char kName[] = "EUICC";
  for (size_t start = answer.find(kName); start != answer.npos; start = answer.find(kName, start + 1)) {
    const size_t digit = answer.find_first_of("0123456789\r\n", start);
    if (digit == answer.npos || answer[digit] < '0') continue;
    logInfo("%s", answer.c_str() + digit);
    return answer[digit] <= '1' ? 0 : kNoCard;
  }
  return kNoState;
}

int askModem(int channel) {
  tcflush(channel, TCIFLUSH);  // what an earlier question was too impatient for is no answer to this one
  if (write(channel, kQuery, strlen(kQuery)) != static_cast<ssize_t>(strlen(kQuery))) {
    logError("write fail: %s", strerror(errno));
    return kNoAnswer;
  }
  std::string answer;
  const int result = readAnswer(channel, &answer);
  return result < 0 ? result : judgeAnswer(answer);
}

int simCheck(int slot) {
  const int channel = openChannel(slot);
  const int result = channel < 0 ? channel : askModem(channel);
  if (channel >= 0) close(channel);
  logInfo("simCheck: ret = %d", result);
  return result;
}

}  // namespace

int testSIM(const Payload& data, std::span<uint8_t>) {
  logInfo("data[0] = %d", data[0]);
  return simCheck(data[0]) >= 0 ? 0 : -1;
}

}  // namespace autotestd
