#include "mathematics/ets/PointMats.h"

namespace {

// Rows between parentheses, in one more pair.
template <class Type>
void squareFields(ebs_Fields& fieldsA, std::initializer_list<Type*> elementsA) {
  const int32 width = elementsA.size() == 4 ? 2 : 3;
  int32 i = 0;
  fieldsA.text("( ");
  for (Type* const element : elementsA) {
    const bool beginsRow = i % width == 0;
    if (beginsRow && i > 0) fieldsA.text(" )");
    if (i > 0) fieldsA.text(", ");
    if (beginsRow) fieldsA.text("( ");
    fieldsA.value(*element);
    ++i;
  }
  fieldsA.text(" )").text(" )");
}

template <class Type>
void squareFields(ebs_Fields& fieldsA, Type (&rowsA)[3][3]) {
  squareFields(fieldsA, {&rowsA[0][0], &rowsA[0][1], &rowsA[0][2], &rowsA[1][0], &rowsA[1][1], &rowsA[1][2],
                         &rowsA[2][0], &rowsA[2][1], &rowsA[2][2]});
}

template <class Type>
bool almostEqual(const Type (&aA)[3][3], const Type (&bA)[3][3]) {
  for (int32 i = 0; i < 3; ++i) {
    for (int32 j = 0; j < 3; ++j) {
      if (!ebs_almostEqual(aA[i][j], bA[i][j])) return false;
    }
  }
  return true;
}

}  // namespace

void ets_Float2DMat::fields(ebs_Fields& fieldsA) {
  ebs_Object::fields(fieldsA);
  squareFields(fieldsA, {&xx, &xy, &yx, &yy});
}

bool ets_Float2DMat::equals(const ebs_Object& objectA) const {
  const auto* const other = dynamic_cast<const ets_Float2DMat*>(&objectA);
  return other && ebs_almostEqual(xx, other->xx) && ebs_almostEqual(xy, other->xy) && ebs_almostEqual(yx, other->yx) &&
         ebs_almostEqual(yy, other->yy);
}

ets_Float2DVec ets_Float2DMat::map(const ets_Float2DVec& vecA) const {
  return {xx * vecA.x + xy * vecA.y, yx * vecA.x + yy * vecA.y};
}

ets_Float2DMat& ets_Float2DMat::operator*=(float factorA) {
  return *this = {xx * factorA, xy * factorA, yx * factorA, yy * factorA};
}

ets_Float2DMat ets_Float2DMat::operator*(const ets_Float2DMat& matA) const {
  return {xx * matA.xx + xy * matA.yx, xx * matA.xy + xy * matA.yy, yx * matA.xx + yy * matA.yx,
          yx * matA.xy + yy * matA.yy};
}

void ets_Float2DMat::invert() {
  const double d = det();
  if (d != 0) *this = ets_Float2DMat(yy / d, -xy / d, -yx / d, xx / d);
}

void ets_Float2DMat::setRotation(float angleA) {
  const float cosine = std::cos(double(angleA)), sine = std::sin(double(angleA));
  *this = {cosine, -sine, sine, cosine};
}

ets_Float3DMat::ets_Float3DMat(const ets_Double3DMat& matA) {
  for (int32 i = 0; i < 3; ++i) std::copy_n(matA[i], 3, rowsE[i]);
}

ets_Float3DMat ets_Float3DMat::fromRows(const ets_Double3DVec& xA, const ets_Double3DVec& yA,
                                        const ets_Double3DVec& zA) {
  return ets_Float3DMat(xA.x, xA.y, xA.z, yA.x, yA.y, yA.z, zA.x, zA.y, zA.z);
}

void ets_Float3DMat::fields(ebs_Fields& fieldsA) {
  ebs_Object::fields(fieldsA);
  squareFields(fieldsA, rowsE);
}

bool ets_Float3DMat::equals(const ebs_Object& objectA) const {
  const auto* const other = dynamic_cast<const ets_Float3DMat*>(&objectA);
  return other && almostEqual(rowsE, other->rowsE);
}

ets_Float3DVec ets_Float3DMat::map(const ets_Float3DVec& vecA) const {
  const auto product = [&vecA](const float* rowA) { return rowA[0] * vecA.x + rowA[1] * vecA.y + rowA[2] * vecA.z; };
  return {product(rowsE[0]), product(rowsE[1]), product(rowsE[2])};
}

ets_Float3DMat& ets_Float3DMat::operator+=(const ets_Float3DMat& matA) {
  for (int32 i = 0; i < 3; ++i) {
    for (int32 j = 0; j < 3; ++j) rowsE[i][j] += matA[i][j];
  }
  return *this;
}

ets_Float3DMat& ets_Float3DMat::operator*=(float factorA) {
  for (auto& row : rowsE) {
    for (float& element : row) element *= factorA;
  }
  return *this;
}

ets_Float3DMat ets_Float3DMat::operator*(const ets_Float3DMat& matA) const {
  return fromRows(map(matA.column(0)), map(matA.column(1)), map(matA.column(2))).transposed();
}

double ets_Float3DMat::det() const { return ets_Double3DVec(row(0)) * (ets_Double3DVec(row(1)) ^ row(2)); }

void ets_Float3DMat::invert() {
  const ets_Double3DVec x(row(0)), y(row(1)), z(row(2));
  const double d = x * (y ^ z);
  if (d == 0) {
    *this = ets_Float3DMat();
    return;
  }
  // The columns of the inverse.
  *this = fromRows((y ^ z) * (1 / d), (z ^ x) * (1 / d), (x ^ y) * (1 / d)).transposed();
}

void ets_Float3DMat::normalizeDet() {
  const double d = det();
  if (d != 0) *this *= std::exp(std::log(std::fabs(d)) * -0.333333333333333);
}

void ets_Float3DMat::normalizeScale() {
  const double scale = row(0).norm();
  if (scale > 0) *this *= static_cast<float>(1 / scale);
}

void ets_Float3DMat::normalizeColumns() {
  *this = fromRows(column(0).normalized(), column(1).normalized(), column(2).normalized()).transposed();
}

ets_Float3DMat ets_rotationMat(const ets_Float3DVec& vecA) {
  const double angle = vecA.norm();
  if (angle < 1e-20) return ets_Float3DMat::identity();
  // Rodrigues' formula for each of the axes: v cos a + (k x v) sin a + k (k v) (1 - cos a).
  const ets_Double3DVec axis = ets_Double3DVec(vecA) * (1 / angle);
  const auto rotated = [&](const ets_Double3DVec& v) {
    return v * std::cos(angle) + (axis ^ v) * std::sin(angle) + axis * ((axis * v) * (1 - std::cos(angle)));
  };
  return ets_Float3DMat::fromRows(rotated({1, 0, 0}), rotated({0, 1, 0}), rotated({0, 0, 1})).transposed();
}

void ets_makeUpright(ets_Double3DVec& aA, ets_Double3DVec& bA) {
  const ets_Double3DVec sum = aA + bA;
  if (sum.sqrNorm() < 1e-20) return;
  const double lambda = 0.5 - std::sqrt(std::max(0.25 - aA * bA / sum.sqrNorm(), 0.0));
  aA -= lambda * sum;
  bA -= lambda * sum;
}

void ets_Double2DMat::fields(ebs_Fields& fieldsA) { squareFields(fieldsA, {&xx, &xy, &yx, &yy}); }

void ets_Double3DMat::fields(ebs_Fields& fieldsA) { squareFields(fieldsA, rowsE); }

bool ets_Double3DMat::operator==(const ets_Double3DMat& matA) const { return almostEqual(rowsE, matA.rowsE); }
