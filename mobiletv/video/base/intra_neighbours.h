#pragma once

#include <stdint.h>

#include "mobiletv/base/pool.h"

// DC and AC prediction: what the intra blocks of the MPEG-4 family are predicted from, the DC level of the block above
// or to the left, and its first row or column.
struct IntraBlock {
  static constexpr int16_t kNone = INT16_MIN;

  int16_t dc;         // kNone where no intra block was decoded
  int16_t column[7];  // the levels below the first
  uint8_t quantiser;  // that these levels belong to
  bool coded;         // it has levels besides DC. What predicts it, too
  int16_t row[7];     // the levels right of the first

  int dc_or(int value) const { return dc == kNone ? value : dc; }
};

// The intra blocks of a picture. Macroblocks count from its top left. Around them all blocks are those of no picture.
class IntraNeighbours {
 public:
  struct Place {
    IntraBlock* block;
    int stride;
    const IntraBlock& left() const { return block[-1]; }
    const IntraBlock& above() const { return block[-stride]; }
    const IntraBlock& corner() const { return block[-stride - 1]; }
  };

  void resize(int columns, int rows);

  // Blocks 0 to 3 are luma, 4 is U and 5 is V.
  Place place(int column, int row, int index) const {
    if (index > 3) {
      const int start = luma_size_ + (index - 4) * chroma_size_;
      return {&blocks_[start + (row + 1) * chroma_stride_ + column + 1], chroma_stride_};
    }
    return {&blocks_[(2 * row + 1 + (index >> 1)) * luma_stride_ + 2 * column + 1 + (index & 1)], luma_stride_};
  }

  // Before an intra macroblock is decoded.
  void take(int column, int row) { used_[row * columns_ + column] = true; }
  // Nothing is predicted from this macroblock, which isn't intra.
  void clear(int column, int row) {
    if (used_[row * columns_ + column]) clear_blocks(column, row);
  }
  // Nothing is predicted from macroblocks before this one.
  void begin_slice(int column, int row);

 private:
  void clear_blocks(int column, int row);

  int columns_ = 0, rows_ = 0;
  int luma_stride_ = 0, luma_size_ = 0;
  int chroma_stride_ = 0, chroma_size_ = 0;
  PoolPtr<IntraBlock> blocks_;
  PoolPtr<bool> used_;
};

// The macroblocks before the one at `column` and `row` that it and later ones touch. Calls visit(column, row) for each.
template <typename Visit>
void visit_before(int column, int row, int columns, Visit visit) {
  const int position = row * columns + column;
  for (int i = position > columns ? position - columns - 1 : 0; i < position; ++i) visit(i % columns, i / columns);
}
