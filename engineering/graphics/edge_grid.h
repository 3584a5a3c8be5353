#pragma once

#include <bitset>

namespace graphics {

// What a finger has to pass through to show that a touch panel works up to its edges. 5 x 11 cells fill the screen;
// those at its edge count: two columns at the sides, and between them the rest of the top and the bottom row.
class EdgeGrid {
 public:
  EdgeGrid();

  // The cells in red. Like all drawing, it shows with gfx_flip.
  void Draw() const;

  // Ticks the cell at that place and draws it in green; false when there is none or it is ticked.
  bool Mark(int x, int y);

  // With the four corners that both columns share with the rows.
  int TickedCells() const { return static_cast<int>(ticked_.count()); }

  bool IsComplete() const { return ticked_.all(); }

 private:
  // Where the cells of each side begin.
  enum { kLeft = 0, kRight = 11, kTop = 22, kBottom = 27, kCells = 32 };

  int CellAt(int x, int y) const;  // -1 without one
  void DrawCell(int cell) const;

  const int cell_width_, cell_height_;
  std::bitset<kCells> ticked_;
};

}  // namespace graphics
