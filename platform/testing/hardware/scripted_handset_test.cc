#include "platform/testing/hardware/scripted_handset.h"

#include <dlfcn.h>
#include <fcntl.h>
#include <gtest/gtest.h>
#include <hardware/bluetooth.h>
#include <hardware/gps.h>
#include <hardware_legacy/wifi.h>
#include <linux/input.h>
#include <string.h>

#include <mutex>
#include <thread>

#include "platform/device.h"

namespace platform {
namespace {

std::mutex mutex;
std::vector<std::string> heard;

void Hear(const std::string& event) {
  std::lock_guard<std::mutex> lock(mutex);
  heard.push_back(event);
}

bool Heard(const std::vector<std::string>& events) {
  return Eventually([&] {
    std::lock_guard<std::mutex> lock(mutex);
    return heard == events;
  });
}

template <typename Device>
Device* Open(const char* id) {
  const hw_module_t* module;
  hw_device_t* device;
  if (hw_get_module(id, &module) != 0 || module->methods->open(module, id, &device) != 0) return nullptr;
  return reinterpret_cast<Device*>(device);
}

TEST(ScriptedHandset, ModulesReportOnThreadsOfTheirOwn) {
  ScriptedHandset handset;
  handset.Script("absent", "lights\n");
  EXPECT_EQ(Open<hw_device_t>("lights"), nullptr);

  heard.clear();
  handset.Script("gps", "report 10 20.5 25 30 35\n");
  static GpsCallbacks gps_callbacks = {};
  gps_callbacks.sv_status = [](GpsSvStatus* status) {
    Hear(std::to_string(status->num_svs) + " " + std::to_string(static_cast<int>(status->sv_list[3].snr)));
  };
  gps_callbacks.create_thread = [](const char*, void (*start)(void*), void* argument) {
    std::thread(start, argument).detach();
    return pthread_t();
  };
  auto* gps_device = Open<gps_device_t>("gps");
  ASSERT_TRUE(gps_device);
  const GpsInterface* gps = gps_device->get_gps_interface(gps_device);
  ASSERT_EQ(gps->init(&gps_callbacks), 0);
  ASSERT_EQ(gps->start(), 0);
  EXPECT_TRUE(Heard({"4 35"}));
  gps->stop();
  gps->cleanup();
  EXPECT_EQ(handset.Calls("gps"), (std::vector<std::string>{"gps init", "gps start", "gps stop", "gps cleanup"}));

  heard.clear();
  handset.Script("bluetooth", "device 5 11:22:33:44:55:66 -60 a lamp\ndevice 900 11:22:33:44:55:67 -60 late\n");
  static const bt_interface_t* bluetooth;
  static bt_callbacks_t callbacks = {};
  callbacks.adapter_state_changed = [](int state) { Hear("state " + std::to_string(state)); };
  callbacks.discovery_state_changed = [](int state) { Hear("discovery " + std::to_string(state)); };
  callbacks.device_found = [](int, bt_property_t* properties) {
    Hear(std::string(static_cast<char*>(properties[0].val), properties[0].len));
    bluetooth->cancel_discovery();
  };
  auto* bluetooth_device = Open<bluetooth_device_t>("bluetooth");
  ASSERT_TRUE(bluetooth_device);
  bluetooth = bluetooth_device->get_bluetooth_interface();
  bluetooth->init(&callbacks);
  bluetooth->enable(false);
  EXPECT_TRUE(Heard({"state 1"}));
  bluetooth->start_discovery();
  EXPECT_TRUE(Heard({"state 1", "discovery 1", "a lamp", "discovery 0"}));
  bluetooth->cleanup();
}

TEST(ScriptedHandset, ClosingTheSupplicantWakesItsListener) {
  ScriptedHandset handset;
  ASSERT_EQ(wifi_connect_to_supplicant(), 0);
  char reply[64];
  size_t length = sizeof reply;
  ASSERT_EQ(wifi_command("IFNAME=wlan0 SCAN", reply, &length), 0);
  EXPECT_EQ(std::string(reply, length), "OK\n");
  std::vector<std::string> events;
  std::thread listener([&] {
    char event[128];
    do {
      wifi_wait_for_event(event, sizeof event);
      events.push_back(event);
    } while (!strstr(event, "TERMINATING"));
  });
  usleep(50'000);
  wifi_close_supplicant_connection();
  listener.join();
  ASSERT_EQ(events.size(), 2u);
  EXPECT_NE(events[0].find("SCAN-RESULTS"), std::string::npos);
}

TEST(ScriptedHandset, EveryReaderOfAnInputDeviceGetsAllEvents) {
  ScriptedHandset handset;
  const int readers[] = {open(DevicePath("/dev/input/event1").c_str(), O_RDONLY),
                         open(DevicePath("/dev/input/event1").c_str(), O_RDONLY)};
  handset.Press(KEY_POWER);
  for (int reader : readers) {
    input_event event = {};
    ASSERT_EQ(read(reader, &event, sizeof event), static_cast<ssize_t>(sizeof event));
    EXPECT_EQ(event.code, KEY_POWER);
    char name[32] = {};
    EXPECT_GT(DeviceRequest(reader, EVIOCGNAME(sizeof name), name), 0);
    EXPECT_STREQ(name, "gpio-keys");
    close(reader);
  }
}

TEST(ScriptedHandset, HasTheCameraLibraryWithItsHooks) {
  ScriptedHandset handset;
  void* library = dlopen(DevicePath("/system/lib/hw/camera.scripted.so").c_str(), RTLD_NOW);
  ASSERT_TRUE(library) << dlerror();
  for (const char* hook : {"_Z21autotest_set_testmodeiiiiii", "_Z21autotest_cam_from_bufPPviPi",
                           "_Z23autotest_close_testmodev", "eng_tst_camera_init", "eng_tst_camera_deinit"}) {
    EXPECT_TRUE(dlsym(library, hook)) << hook;
  }
  dlclose(library);
}

}  // namespace
}  // namespace platform
