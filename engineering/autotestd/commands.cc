#include "engineering/autotestd/commands.h"

#include <algorithm>

#include "engineering/autotestd/daemon_log.h"
#include "engineering/autotestd/version.h"
#include "engineering/little_endian.h"

namespace autotestd {
namespace {

constexpr int kHeaderSize = 8;
constexpr int kRequestType = 0x38;

struct Command {
  const char* name;
  TestHandler handler;
};
Command commands[kMaxCommands];

}  // namespace

int testRegisterFun(int command, const char* name, TestHandler handler) {
  if (command < 0 || command >= kMaxCommands) {
    log_assertion(552);
    log_error("Invalid: cmd = %d, max = %d", command, kMaxCommands);
    return -1;
  }
  if (commands[command].handler) log_warning("cmd(%d) already register!", command);
  commands[command] = {name, handler};
  return 0;
}

void register_commands() {
#define REGISTER(command, handler) testRegisterFun(command, #handler, handler)
  std::fill(std::begin(commands), std::end(commands), Command{});
  REGISTER(0, testReserved);
  REGISTER(1, testKPD);
  REGISTER(2, testLCD);
  REGISTER(5, testmipiCamParal);
  REGISTER(6, testmipiCamParal);
  REGISTER(7, testGpio);
  REGISTER(8, testTCard);
  REGISTER(9, testSIM);
  REGISTER(10, testAudioIN);
  REGISTER(11, testAudioOUT);
  REGISTER(12, testLKBV);
  REGISTER(13, testFM);
  REGISTER(15, testBT);
  REGISTER(16, testWIFI);
  REGISTER(17, testIIC);
  REGISTER(18, testCharger);
  REGISTER(21, testSensor);
  REGISTER(14, testMN8855x);
  REGISTER(22, testGps);
  REGISTER(3, skd_test_result);
#undef REGISTER
}

int test_DoTest(std::span<const uint8_t> request, std::span<uint8_t> reply) {
  const int received = static_cast<int>(request.size());
  if (received < kHeaderSize) {
    log_error("request of %d bytes", received);
    return -1;
  }
  const int length = get_le16(&request[4]), type = request[6], number = request[7];
  log_debug("test_DoTest dh->len=%d,req_len=%d", length, received);
  if (length > received) log_assertion(527);
  if (type != kRequestType) log_assertion(528);
  if (number >= kMaxCommands) {
    log_error("invalid sub cmd: 0x%x", number);
    return -1;
  }
  const Command& command = commands[number];
  if (!command.handler) return -1;
  const Trace trace(command.name, true);
  return command.handler(Payload(request.subspan(kHeaderSize)), reply);
}

int testReserved(const Payload& data, std::span<uint8_t> reply) {
  log_info("data[0] = %d", data[0]);
  if (data[0] == 0) {
    const std::string text = version_line();
    std::copy(text.begin(), text.end(), reply.begin());
    return static_cast<int>(text.size());
  }
  if (data[0] == 1 || data[0] == 2) dbgMsg2FileEnable(data[0] == 1);
  return 0;
}

}  // namespace autotestd
