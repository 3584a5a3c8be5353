#pragma once

#include <string>
#include <vector>

// What the handset has to be tested for, as /system/etc/PCBA.conf says:
//   # a comment
//   <id>\t<enabled>\t...            one line for each test, in the order of the ids from 0
//   sensor\t<kind>\t<value>         kinds Ts, Acc, Axis, Pxy, Lux, Fig
//   key\t<name>\t<key code>      what stands behind a number is ignored
// Read once before any test runs, then only looked at.
namespace factorymenu {

enum TestId {
  kLcd = 0,
  kTouchPanel = 1,
  kMultiTouch = 2,
  kKeys = 3,
  kVibrator = 4,
  kBacklight = 5,
  kFrontCamera = 6,
  kBackCamera = 7,
  kFlash = 8,
  kMainLoop = 9,
  kAuxiliaryLoop = 10,
  kReceiver = 12,
  kHeadset = 13,
  kSdCard = 14,
  kSimCard = 15,
  kCharger = 16,
  kFmRadio = 18,
  kTvTuner = 20,
  kBluetooth = 21,
  kWifi = 22,
  kGps = 23,
  kClock = 24,
  kOtg = 25,
  kTelephone = 26,
  kLightSensor = 35,
  kAccelerationSensor = 38,
  kFingerprintSensor = 41,
  kLed = 44,
  kEmmc = 45,
};
constexpr int kTestIds = 64;  // the last id is no test

// 0, or -1 when the file cannot be read or a line stopped the reading; what came before it holds.
int parse_config();

bool case_enabled(int id);

// Parts of the names of the sensors' input devices, empty for a sensor that the handset lacks, and the number of axes
// of the acceleration sensor ("2": no z axis).
extern std::string ACC_AXIS_NUM, ACC_DEV_NAME, FINGER_DEV_NAME, LUX_DEV_NAME, PXY_DEV_NAME, TS_DEV_NAME;

struct KeyInfo {
  int key;
  bool pressed;       // for the key test
  std::string name;   // as the file has it
  std::string label;  // what the screen calls it
};
extern std::vector<KeyInfo> key_info;

}  // namespace factorymenu
