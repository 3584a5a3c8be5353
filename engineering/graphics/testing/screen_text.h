#pragma once

#include <string>

#include "platform/testing/hardware/picture.h"

namespace graphics {

// The text that gfx_text has drawn at (x, baseline) on one colour: as far as its cells hold glyphs of the font, without
// blanks at its end.
std::string TextAt(const platform::Picture& picture, int x, int baseline);

}  // namespace graphics
