#pragma once

#include <linux/input.h>

#include <functional>
#include <optional>
#include <string>

// The kernel's input events: keys, touch panel and sensors.
namespace graphics {

// Opens the event devices of /dev/input, at most 16.
void input_init();

// Reads the next event of any of them and returns the device's descriptor. With dont_wait, -1 when there is none.
// One thread only.
int input_get_event(input_event* event, bool dont_wait);

// The next event of an open device; nothing when none comes for so long.
std::optional<input_event> next_event(int fd, int milliseconds);

// The name of an open input device; empty on failure.
std::string input_name(int fd);

// Opens the first event device whose name is accepted, or gives -1.
int open_input_device(int flags, const std::function<bool(const std::string& name)>& accepts);

// The range of an absolute axis.
struct AxisRange {
  int minimum;
  int maximum;

  // The value on a screen of that many pixels.
  int ToPixels(int value, int pixels) const;
};

// Nothing when the device lacks the axis or cannot be asked.
std::optional<AxisRange> axis_range(int fd, int axis);

}  // namespace graphics
