#include "engineering/graphics/key_presses.h"

#include <stdlib.h>

#include <utility>

namespace graphics {

std::optional<int> KeyPresses::Take(const input_event& event) {
  constexpr int kUnnoticedSteps = 3;
  if (event.type == EV_REL && event.code == REL_Y) {
    trackball_ += event.value;
    if (abs(trackball_) <= kUnnoticedSteps) return std::nullopt;
    return std::exchange(trackball_, 0) < 0 ? KEY_UP : KEY_DOWN;
  }
  if (event.type != EV_SYN && event.type != EV_REL) trackball_ = 0;
  if (event.type != EV_KEY || event.code >= KEY_CNT || event.value <= 0) return std::nullopt;
  if (event.value == 1) pressed_.set(event.code);
  return pressed_[event.code] ? std::optional<int>(event.code) : std::nullopt;
}

}  // namespace graphics
