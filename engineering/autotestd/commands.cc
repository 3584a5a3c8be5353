#include "engineering/autotestd/commands.h"

#include <algorithm>
#include <iterator>

#include "engineering/autotestd/daemon_log.h"
#include "engineering/autotestd/version.h"
#include "engineering/little_endian.h"

namespace autotestd {
namespace {

constexpr int kHeaderSize = 8;
constexpr int kRequestType = 0x38;
constexpr int kMaxCommands = 32;

constexpr struct {
  int number;
  const char* name;
  TestHandler handler;
} kCommands[] = {
    {0, "testReserved", testReserved},
    {1, "testKPD", testKPD},
    {2, "testLCD", testLCD},
    {3, "skd_test_result", skd_test_result},
    {5, "testmipiCamParal", testmipiCamParal},
    {6, "testmipiCamParal", testmipiCamParal},
    {7, "testGpio", testGpio},
    {8, "testTCard", testTCard},
    {9, "testSIM", testSIM},
    {10, "testAudioIN", testAudioIN},
    {11, "testAudioOUT", testAudioOUT},
    {12, "testLKBV", testLKBV},
    {13, "testFM", testFM},
    {14, "testMN8855x", testMN8855x},
    {15, "testBT", testBT},
    {16, "testWIFI", testWIFI},
    {17, "testIIC", testIIC},
    {18, "testCharger", testCharger},
    {21, "testSensor", testSensor},
    {22, "testGps", testGps},
};

}  // namespace

int requestSize(std::span<const uint8_t> start) {
  return start.size() < kHeaderSize ? kHeaderSize : std::min<int>(get_le16(&start[4]), kMessageSize);
}

int test_DoTest(std::span<const uint8_t> request, std::span<uint8_t> reply) {
  const int received = static_cast<int>(request.size());
  if (received < kHeaderSize) {
    logError("request of %d bytes", received);
    return -1;
  }
  const int length = get_le16(&request[4]), type = request[6], number = request[7];
  logDebug("test_DoTest dh->len=%d,req_len=%d", length, received);
  if (length > received) logAssertion(527);
  if (type != kRequestType) logAssertion(528);
  if (number >= kMaxCommands) {
    logError("invalid sub cmd: 0x%x", number);
    return -1;
  }
  const auto command =
      std::find_if(std::begin(kCommands), std::end(kCommands), [&](const auto& each) { return each.number == number; });
  if (command == std::end(kCommands)) return -1;
  const Trace trace(command->name, true);
  return command->handler(Payload(request.subspan(kHeaderSize)), reply);
}

int testReserved(const Payload& data, std::span<uint8_t> reply) {
  logInfo("data[0] = %d", data[0]);
  if (data[0] == 0) {
    const std::string text = versionLine();
    std::copy(text.begin(), text.end(), reply.begin());
    return static_cast<int>(text.size());
  }
  if (data[0] == 1 || data[0] == 2) dbgMsg2FileEnable(data[0] == 1);
  return 0;
}

}  // namespace autotestd
