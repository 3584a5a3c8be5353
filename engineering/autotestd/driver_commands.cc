#include <unistd.h>

#include "engineering/autotestd/commands.h"
#include "engineering/autotestd/daemon_log.h"
#include "engineering/autotestd/key_input.h"
#include "engineering/autotestd/screen.h"
#include "engineering/autotestd/test_driver.h"
#include "engineering/autotestd/test_results.h"
#include "engineering/chips/value_file.h"

// The commands that are carried out by the kernel's test driver, and the screen tests that share command 2 with it.
namespace autotestd {
namespace {

// GPIO lines need the power of the chips behind them.
void regulatorsOn() {
  for (const char* regulator : {"vddcamio", "vddsdcore", "vddsdio", "vddsd", "vddsim0", "vddsim1"}) {
    chips::writeValue(std::string("/sys/kernel/debug/ovsa-regulator/") + regulator + "/enable", "1\n");
    usleep(100'000);
  }
}

int readGpio(uint8_t gpio, uint8_t level, uint8_t* value) {
  regulatorsOn();
  if (drvOpen() < 0 || drvGIODir(gpio, level, kGpioInput) < 0 || drvGIOGet(gpio, value) < 0) return -1;
  return 1;
}

int driveGpio(uint8_t gpio, uint8_t level) {
  regulatorsOn();
  if (drvOpen() < 0 || drvGIODir(gpio, level, kGpioOutput) < 0 || drvGIOSet(gpio, level) < 0) return -1;
  return 0;
}

// Opens the driver for one operation.
template <typename Operation>
int withDriver(Operation operation) {
  const int result = drvOpen() < 0 || operation() < 0 ? -1 : 0;
  drvClose();
  return result;
}

int judgeColours() {
  uiInitOnce();
  uiColorCycle();
  inputOpen();
  setResult(kLcdResult, inputVerdict({"testLcd pressed vol down pass", "testLcd pressed power fail",
                                      "testLcd pressed vol up test again"}));
  testLcdUinit();
  logInfo("testLcd close.........");
  inputClose();
  return 0;
}

}  // namespace

int testIIC(const Payload& data, std::span<uint8_t> reply) {
  const uint8_t address = data[0], reg = data[1], bus = data[2];
  logInfo("addr = %02X, reg = %02X, bus = %02X, ack = %d", address, reg, bus, data[3]);
  uint8_t value = 0;
  if (withDriver([&] { return drvI2CRead(bus, address, reg, &value); }) < 0) return -1;
  reply[0] = 0;
  reply[1] = value;
  return 2;
}

// Reading and driving leave the driver open, so that the line stays as it is until it is released.
int testGpio(const Payload& data, std::span<uint8_t> reply) {
  logInfo("data[0] = %d", data[0]);
  switch (data[0]) {
    case 0:
      return readGpio(data[1], data[2], &reply[0]);
    case 1:
      return driveGpio(data[1], data[2]);
    case 2:
      return withDriver([&] { return drvGIOClose(data[1]); });
    default:
      logError("invalid gpio data[0]");
      return -1;
  }
}

int testLCD(const Payload& data, std::span<uint8_t>) {
  logInfo("data[0] = %d", data[0]);
  switch (data[0]) {
    case 1:
      return withDriver([&] { return drvLcdSendData(data[1] << 16 | data[2] << 8 | data[3]); });
    case 2:
      return 0;
    case 17:
      return drvOpen() < 0 || drvLcd_mipi_on() < 0 ? -1 : 0;
    case 18: {
      const int result = drvLcd_mipi_off();
      drvClose();
      return result < 0 ? -1 : 0;
    }
    case kInteractive:
      return judgeColours();
    case 33:
      if (!uiInitOnce()) return -1;
      uiFillColor(data[1]);
      return 0;
    default:
      return -1;
  }
}

}  // namespace autotestd
