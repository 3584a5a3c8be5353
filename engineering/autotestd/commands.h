#pragma once

#include <stddef.h>
#include <stdint.h>

#include <span>

// The numbered test commands of the PC. A request is
//   4 bytes that nobody reads, the length (16 bits, little-endian), the type 0x38, the command number, the payload
// and its answer a length with that many bytes, or a negative number for a failure. All on the request loop's thread.
namespace autotestd {

constexpr size_t kMessageSize = 2048;  // of a request and of a reply

// What follows the header of a request. Bytes that the PC has not sent read as 0.
class Payload {
 public:
  explicit Payload(std::span<const uint8_t> bytes) : bytes_(bytes) {}
  int size() const { return static_cast<int>(bytes_.size()); }
  uint8_t operator[](size_t index) const { return index < bytes_.size() ? bytes_[index] : 0; }

 private:
  std::span<const uint8_t> bytes_;
};

// Runs a command and gives the number of reply bytes, or -1. The reply has kMessageSize bytes, all 0 at first.
using TestHandler = int (*)(const Payload& data, std::span<uint8_t> reply);

// Runs the command of a request as it was received.
int test_DoTest(std::span<const uint8_t> request, std::span<uint8_t> reply);

int testReserved(const Payload& data, std::span<uint8_t> reply);      // 0: version, mirror of the log
int testKPD(const Payload& data, std::span<uint8_t> reply);           // 1: keys
int testLCD(const Payload& data, std::span<uint8_t> reply);           // 2
int skd_test_result(const Payload& data, std::span<uint8_t> reply);   // 3: what the operator has judged
int testmipiCamParal(const Payload& data, std::span<uint8_t> reply);  // 5 and 6: cameras
int testGpio(const Payload& data, std::span<uint8_t> reply);          // 7
int testTCard(const Payload& data, std::span<uint8_t> reply);         // 8: memory card
int testSIM(const Payload& data, std::span<uint8_t> reply);           // 9
int testAudioIN(const Payload& data, std::span<uint8_t> reply);       // 10
int testAudioOUT(const Payload& data, std::span<uint8_t> reply);      // 11
int testLKBV(const Payload& data, std::span<uint8_t> reply);          // 12: lights, vibrator, USB, headset, touch panel
int testFM(const Payload& data, std::span<uint8_t> reply);            // 13
int testMN8855x(const Payload& data, std::span<uint8_t> reply);       // 14: television
int testBT(const Payload& data, std::span<uint8_t> reply);            // 15
int testWIFI(const Payload& data, std::span<uint8_t> reply);          // 16
int testIIC(const Payload& data, std::span<uint8_t> reply);           // 17
int testCharger(const Payload& data, std::span<uint8_t> reply);       // 18
int testSensor(const Payload& data, std::span<uint8_t> reply);        // 21
int testGps(const Payload& data, std::span<uint8_t> reply);           // 22

}  // namespace autotestd
