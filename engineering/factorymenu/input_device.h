#pragma once

#include <string>

#include "engineering/graphics/input_events.h"

namespace factorymenu {

using graphics::axis_range;
using graphics::AxisRange;
using graphics::input_name;
using graphics::next_event;

// A non-blocking descriptor of the first event device whose name contains the pattern, or -1.
int get_sensor_name(const std::string& pattern);

}  // namespace factorymenu
