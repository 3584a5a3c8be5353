#include "mathematics/ets/Factors.h"

namespace {

constexpr float kNearZero = 1e-8f;

void checkSquare(const ets_FloatMat& matA, const char* functionA) {
  const char* const reason = matA.cols() != matA.height() ? "not a square matrix"
                             : matA.height() == 0         ? "matrix size is zero"
                                                          : nullptr;
  if (reason) throw ert_RangeError("ets_FloatMat& %s() : %s", functionA, reason);
}

ets_FloatMat zeros(int32 widthA, int32 heightA) {
  ets_FloatMat mat(widthA, heightA);
  mat.fill(0);
  return mat;
}

bool hasDiagonal(const ets_FloatMat& matA) {
  for (int32 i = 0; i < matA.height(); ++i) {
    if (!(std::fabs(matA[i][i]) >= kNearZero)) return false;
  }
  return true;
}

}  // namespace

ets_FloatMat ets_choleskyDecompose(const ets_FloatMat& matA, bool* successPtrA) {
  checkSquare(matA, "ets_choleskyDecompose");
  const int32 size = matA.height();
  ets_FloatMat factor = zeros(size, size);
  bool success = true;
  for (int32 i = 0; i < size; ++i) {
    for (int32 j = i; j < size; ++j) {
      const float rest = matA[i][j] - ebs_dotProduct(factor[i].data(), factor[j].data(), i);
      if (j == i) {
        factor[i][i] = std::sqrt(rest);
        success = success && rest > 0 && (factor[i][i] >= kNearZero || i == size - 1);
      } else {
        factor[j][i] = rest / factor[i][i];
      }
    }
  }
  if (!success && successPtrA) *successPtrA = false;
  return factor;
}

ets_FloatMat ets_invertTriangular(const ets_FloatMat& matA, bool* successPtrA) {
  checkSquare(matA, "ets_invertTriangular");
  ets_FloatMat inverse = zeros(matA.cols(), matA.height());
  for (int32 i = 0; i < matA.height(); ++i) {
    inverse[i][i] = 1 / matA[i][i];
    for (int32 j = 0; j < i; ++j) {
      double sum = 0;
      for (int32 k = j; k < i; ++k) sum += double(matA[i][k]) * inverse[k][j];
      inverse[i][j] = -sum * inverse[i][i];
    }
  }
  if (successPtrA) *successPtrA = hasDiagonal(matA);
  return inverse;
}

ets_FloatMat ets_invertUpperTriangular(const ets_FloatMat& matA, bool* successPtrA) {
  bool success = true;
  ets_FloatMat inverse = ets_invertTriangular(matA.transposed(), &success).transposed();
  if (!success && successPtrA) *successPtrA = false;
  return inverse;
}

ets_FloatVec ets_solveUpperTriangular(const ets_FloatMat& matA, const ets_FloatVec& vecA) {
  checkSquare(matA, "ets_solveUpperTriangular");
  if (vecA.size() != matA.height()) {
    throw ert_RangeError("ets_solveUpperTriangular() : matrix size differs from vector size");
  }
  ets_FloatVec solution(matA.height());
  for (int32 i = matA.height() - 1; i >= 0; --i) {
    double rest = vecA[i];
    for (int32 j = i + 1; j < matA.cols(); ++j) rest -= double(matA[i][j]) * solution[j];
    solution[i] = rest / matA[i][i];
  }
  return solution;
}

void ets_householderZeroRowLeftOf(ets_FloatMat& matA, int32 colA, int32 rowA, ets_FloatMat& vMatA,
                                  ets_FloatMat& wMatA) {
  const int32 height = matA.height(), width = matA.cols();
  if (rowA < 0 || rowA > height || colA < 0 || colA >= width) {
    throw ert_RangeError("ets_householderZeroRowLeftOf( ) : index out of bounds");
  }
  double sqrNorm = 0;
  for (int32 i = rowA; i < height; ++i) sqrNorm += double(matA[i][colA]) * matA[i][colA];
  if (sqrNorm == 0) return;

  ets_DoubleVec v(height);
  v.fill(0);
  for (int32 i = rowA; i < height; ++i) v[i] = matA[i][colA];
  v[rowA] += v[rowA] > 0 ? std::sqrt(sqrNorm) : -std::sqrt(sqrNorm);
  const double scale = 2 / v.norm2();

  vMatA.size(1, height);
  wMatA.size(width, 1);
  for (int32 j = 0; j < width; ++j) {
    double sum = 0;
    for (int32 i = rowA; i < height; ++i) sum += v[i] * matA[i][j];
    wMatA[0][j] = sum;
  }
  for (int32 i = 0; i < height; ++i) {
    vMatA[i][0] = v[i] * scale;
    for (int32 j = 0; j < width; ++j) matA[i][j] -= v[i] * scale * wMatA[0][j];
  }
}
