#pragma once

#include <linux/input.h>

// The kernel's input events: keys, touch panel and sensors.
namespace graphics {

// Opens the event devices of /dev/input, at most 16.
void input_init();

// Reads the next event of any of them and returns the device's descriptor. With dont_wait, -1 when there is none.
// One thread only.
int input_get_event(input_event* event, bool dont_wait);

}  // namespace graphics
