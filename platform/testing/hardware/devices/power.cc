/*
 * Records what is asked of the vibrator, the wake locks and the screen, and reports success,
 * except when an absent vibrator is switched on.
 */
#include <errno.h>
#include <hardware_legacy/power.h>
#include <hardware_legacy/vibrator.h>

#include "platform/testing/hardware/devices/script.h"

using platform::RecordCall;

int vibrator_on(int milliseconds) {
  // Recorded first, so a call that fails shows too.
  RecordCall("vibrator on %d ms", milliseconds);
  if (platform::IsPresent("vibrator")) return 0;
  errno = ENODEV;
  return -1;
}

int vibrator_off() {
  RecordCall("vibrator off");
  return 0;
}

int acquire_wake_lock(int, const char* name) {
  RecordCall("wake lock %s", name);
  return 0;
}

int release_wake_lock(const char* name) {
  RecordCall("wake unlock %s", name);
  return 0;
}

int set_screen_state(int on) {
  RecordCall("screen %s", on ? "on" : "off");
  return 0;
}
