#include <errno.h>
#include <hardware_legacy/power.h>
#include <hardware_legacy/vibrator.h>
#include <hardware_legacy/wifi.h>

namespace {

// This machine has none of these devices.
int Absent() {
  errno = ENODEV;
  return -1;
}

}  // namespace

int vibrator_on(int) { return Absent(); }
int vibrator_off() { return Absent(); }

int acquire_wake_lock(int, const char*) { return Absent(); }
int release_wake_lock(const char*) { return Absent(); }
int set_screen_state(int) { return Absent(); }

int is_wifi_driver_loaded() { return 0; }
int wifi_load_driver() { return Absent(); }
int wifi_unload_driver() { return Absent(); }
int wifi_start_supplicant(int) { return Absent(); }
int wifi_stop_supplicant(int) { return Absent(); }
int wifi_connect_to_supplicant() { return Absent(); }
void wifi_close_supplicant_connection() {}
int wifi_command(const char*, char*, size_t*) { return Absent(); }
int wifi_wait_for_event(char*, size_t) { return Absent(); }
