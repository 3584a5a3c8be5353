#include "patch_detectors/vlf/CellShapes.h"

#include <utility>

#include "foundation/ert/Error.h"

constexpr vlf_CellShape vlf_cellShapes[] = {
    {2, 1, {1, -1}},
    {3, 1, {1, -2, 1}},
    {4, 1, {1, -1, -1, 1}},
    {1, 2, {1, -1}},
    {1, 3, {1, -2, 1}},
    {1, 4, {1, -1, -1, 1}},
    {3, 3, {1, 1, 1, 1, -8, 1, 1, 1, 1}},
    {2, 2, {1, -1, -1, 1}},
    {2, 2, {1, -3, 1, 1}},
    {2, 2, {1, 1, 1, -3}},
    {2, 2, {1, 1, -3, 1}},
    {2, 2, {-3, 1, 1, 1}},
    {3, 2, {1, -5, 1, 1, 1, 1}},
    {3, 2, {1, 1, 1, 1, -5, 1}},
    {2, 3, {1, 1, 1, -5, 1, 1}},
    {2, 3, {1, 1, -5, 1, 1, 1}},
    {3, 2, {1, -1, 1, -1, 1, -1}},
    {2, 3, {1, -1, -1, 1, 1, -1}},
    {1, 1, {1}},
};

namespace {

// The corners of the shape that count, written out for each shape.
template <int32 shape>
uint32 cellSum(const int32* cornerA, int32 colStepA, int32 rowStepA) {
  uint32 sum = 0;
  const auto add = [&]<int32 row, int32 col>() {
    constexpr int32 weight = vlf_cellShapes[shape].cornerWeight(row, col);
    if constexpr (weight != 0) sum += weight * uint32(cornerA[row * rowStepA + col * colStepA]);
  };
  constexpr int32 cols = vlf_cellShapes[shape].cols + 1, rows = vlf_cellShapes[shape].rows + 1;
  [&]<int32... corner>(std::integer_sequence<int32, corner...>) {
    (add.template operator()<corner / cols, corner % cols>(), ...);
  }
  (std::make_integer_sequence<int32, cols * rows>());
  return sum;
}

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

const vlf_CellSumFPtr vlf_cellSums[] = {
    cellSum<0>,  cellSum<1>,  cellSum<2>,  cellSum<3>,  cellSum<4>,  cellSum<5>,  cellSum<6>,
    cellSum<7>,  cellSum<8>,  cellSum<9>,  cellSum<10>, cellSum<11>, cellSum<12>, cellSum<13>,
    cellSum<14>, cellSum<15>, cellSum<16>, cellSum<17>, cellSum<18>,
};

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
