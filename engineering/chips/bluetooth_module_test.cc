#include "engineering/chips/bluetooth_module.h"

#include <gtest/gtest.h>
#include <unistd.h>

#include <atomic>

TEST(BluetoothModule, DevicesNeedAnAddressAndMayHaveAnyName) {
  char address[] = {1, 2, 3, 4, 5, 6}, rssi = -60;
  std::string name(300, 'x');
  bt_property_t properties[] = {
      {BT_PROPERTY_BDNAME, 300, name.data()}, {BT_PROPERTY_REMOTE_RSSI, 1, &rssi}, {BT_PROPERTY_BDADDR, 5, address}};
  EXPECT_FALSE(chips::readBluetoothDevice(3, properties));
  properties[2].len = 6;
  auto device = chips::readBluetoothDevice(3, properties);
  ASSERT_TRUE(device);
  EXPECT_EQ(device->address.address[5], 6);
  EXPECT_EQ(device->rssi, -60);
  EXPECT_EQ(device->name, name.substr(0, 248));
  properties[0].len = -1;
  EXPECT_EQ(chips::readBluetoothDevice(3, properties)->name, "");
}

TEST(BluetoothModule, AnAlarmReplacesTheOneBefore) {
  static std::atomic<int> rung;
  const auto set_alarm = [](uint64_t delay_ms, int bell) {
    static int bells[] = {1, 10};
    chips::bluetooth_callouts.set_wake_alarm(
        delay_ms, true, [](void* data) { rung += *static_cast<int*>(data); }, &bells[bell]);
  };
  set_alarm(300, 0);
  set_alarm(50, 1);
  usleep(600'000);
  EXPECT_EQ(rung, 10);
}
