#include "engineering/graphics/edge_grid.h"

#include <algorithm>

#include "engineering/graphics/graphics.h"

namespace graphics {

EdgeGrid::EdgeGrid() : cell_width_(std::max(fb_width() / 5, 1)), cell_height_(std::max(fb_height() / 11, 1)) {
  ticked_[kTop] = ticked_[kTop + 4] = ticked_[kBottom] = ticked_[kBottom + 4] = true;  // they lie under the columns
}

void EdgeGrid::Draw() const {
  gfx_color(255, 0, 0, 255);
  for (int cell = 0; cell < kCells; ++cell) DrawCell(cell);
}

bool EdgeGrid::Mark(int x, int y) {
  const int cell = CellAt(x, y);
  if (cell < 0 || ticked_[cell]) return false;
  ticked_[cell] = true;
  gfx_color(0, 255, 0, 255);
  DrawCell(cell);
  return true;
}

int EdgeGrid::CellAt(int x, int y) const {
  const int column = x / cell_width_, row = y / cell_height_;
  const bool left = x <= cell_width_, right = x >= fb_width() - cell_width_;
  if (left || right) return row > 10 ? -1 : (left ? kLeft : kRight) + row;
  if (y <= cell_height_) return kTop + column;
  return y >= 10 * cell_height_ && y <= 11 * cell_height_ ? kBottom + column : -1;
}

void EdgeGrid::DrawCell(int cell) const {
  const bool in_column = cell < kTop;
  const int row = in_column ? cell % kRight : cell < kBottom ? 0 : 10;
  const int left = cell < kRight ? 0 : in_column ? fb_width() - cell_width_ : (cell - kTop) % 5 * cell_width_;
  const int right = std::min(left + cell_width_, fb_width() - 1);
  const int top = row * cell_height_, bottom = std::min(top + cell_height_, fb_height() - 1);
  draw_line(left, top, right, top);
  draw_line(right, top, right, bottom);
  draw_line(right, bottom, left, bottom);
  draw_line(left, bottom, left, top);
}

}  // namespace graphics
