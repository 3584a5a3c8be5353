#pragma once

#include "mobiletv/output/texture.h"
#include "mobiletv/output/window.h"

// Draws a part of the texture into the window, with OpenGL ES 1.x and its extension OES_draw_texture.
void draw_texture_es1(const OutputWindow& window, const Texture& texture, const Rect_zorv& source,
                      const Rect_zorv& destination);
