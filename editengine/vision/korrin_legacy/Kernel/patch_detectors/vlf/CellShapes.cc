#include "patch_detectors/vlf/CellShapes.h"

#include "foundation/ert/Error.h"

namespace {

constexpr vlf_CellShape moved(const vlf_CellShape& shapeA, vlf_Move moveA) {
  vlf_CellShape result = vlf_isTurn(moveA) ? vlf_CellShape{shapeA.rows, shapeA.cols, {}} : shapeA;
  const int32 lastRow = shapeA.rows - 1, lastCol = shapeA.cols - 1;
  for (int32 row = 0; row < result.rows; ++row) {
    for (int32 col = 0; col < result.cols; ++col) {
      result.weights[row * result.cols + col] = moveA == vlf_ROTATE_RIGHT  ? shapeA.cell(lastRow - col, row)
                                                : moveA == vlf_ROTATE_LEFT ? shapeA.cell(col, lastCol - row)
                                                : moveA == vlf_MIRROR_X    ? shapeA.cell(row, lastCol - col)
                                                                           : shapeA.cell(lastRow - row, col);
    }
  }
  return result;
}

constexpr bool isEqual(const vlf_CellShape& aA, const vlf_CellShape& bA, int32 signA) {
  if (aA.cols != bA.cols || aA.rows != bA.rows) return false;
  for (int32 i = 0; i < aA.cols * aA.rows; ++i) {
    if (aA.weights[i] != signA * bA.weights[i]) return false;
  }
  return true;
}

}  // namespace

vlf_MovedShape vlf_moveShape(int32 shapeA, vlf_Move moveA) {
  const vlf_CellShape target = moved(vlf_cellShapes[shapeA], moveA);
  for (int32 shape = 0; shape < vlf_CELL_SHAPES; ++shape) {
    if (isEqual(target, vlf_cellShapes[shape], 1)) return {shape, false};
    if (isEqual(target, vlf_cellShapes[shape], -1)) return {shape, true};
  }
  throw ert_Error("vlf_moveShape: shape %i has no such counterpart", shapeA);
}

vlf_PixelRect vlf_PixelRect::moved(vlf_Move moveA, int32 windowWidthA, int32 windowHeightA) const {
  const int32 fromRight = windowWidthA - x - width, fromBottom = windowHeightA - y - height;
  switch (moveA) {
    case vlf_ROTATE_RIGHT:
      return {fromBottom, x, height, width};
    case vlf_ROTATE_LEFT:
      return {y, fromRight, height, width};
    case vlf_MIRROR_X:
      return {fromRight, y, width, height};
    case vlf_MIRROR_Y:
      return {x, fromBottom, width, height};
  }
  return *this;
}
