#pragma once

#include <optional>
#include <string>

namespace factorymenu {

// A non-blocking descriptor of the first of /dev/input/event0 to event9 whose name contains the pattern, or -1.
int get_sensor_name(const std::string& pattern);

// The name of an open input device; empty on failure.
std::string input_name(int fd);

// The range of an absolute axis.
struct AxisRange {
  int minimum;
  int maximum;

  // The value on a screen of that many pixels.
  int ToPixels(int value, int pixels) const;
};

// Nothing when the device lacks the axis or cannot be asked.
std::optional<AxisRange> axis_range(int fd, int axis);

}  // namespace factorymenu
