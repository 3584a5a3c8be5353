#pragma once

#include <cmath>
#include <type_traits>

#include "foundation/ebs/Arrays.h"

class ets_FloatRect;
class ets_VectorMap2D;

// Points, displacements and other pairs and triples of numbers: small values without a class identity, in text
// ( 1, 2 ). They compute in double: lengths and products are doubles; what does not fit an integer coordinate becomes
// the nearest that does, and fractions are cut towards zero. Floating-point coordinates are equal when almost so.

enum ebs_FloatConvType : int32 { ebs_ROUND = 1, ebs_FLOOR = 2, ebs_CEIL = 3 };

// The whole number beside the value, halves up when rounding.
double ets_toWhole(float valueA, ebs_FloatConvType convTypeA);

// Points convert by themselves only to coordinates that are not narrower: int32, float, double.
template <class Target, class Source>
constexpr bool ets_narrows = !std::is_same_v<std::common_type_t<Target, Source>, Target>;

// What points of two and three coordinates have in common.
template <class Self>
struct ets_Point {
  friend Self operator+(Self aA, const Self& bA) { return aA += bA; }
  friend Self operator-(Self aA, const Self& bA) { return aA -= bA; }
  friend Self operator-(Self aA) { return aA *= -1; }
  friend Self operator*(Self aA, double factorA) { return aA *= factorA; }
  friend Self operator*(double factorA, Self aA) { return aA *= factorA; }

  double sqrNorm() const { return self() * self(); }
  double norm() const { return std::sqrt(sqrNorm()); }
  // Scales to unit length, unless the length is 0, and returns the former length.
  double normalize() {
    const double length = norm();
    if (length != 0) static_cast<Self&>(*this) *= 1 / length;
    return length;
  }
  Self normalized() const {
    Self point = self();
    point.normalize();
    return point;
  }

 protected:
  template <class Type>
  static bool equal(Type aA, Type bA) {
    if constexpr (std::is_integral_v<Type>) {
      return aA == bA;
    } else {
      return ebs_almostEqual(aA, bA);
    }
  }

 private:
  const Self& self() const { return static_cast<const Self&>(*this); }
};

template <class Type>
struct ets_2DVec : ets_Point<ets_2DVec<Type>> {
  Type x = 0;
  Type y = 0;

  ets_2DVec() = default;
  ets_2DVec(Type xA, Type yA) : x(xA), y(yA) {}
  template <class Other>
  explicit(ets_narrows<Type, Other>) ets_2DVec(const ets_2DVec<Other>& vecA)
      : x(ebs_toNumber<Type>(vecA.x)), y(ebs_toNumber<Type>(vecA.y)) {}
  // Becomes the point of whole numbers beside the given one.
  ets_2DVec& import(const ets_2DVec<float>& vecA, ebs_FloatConvType convTypeA) {
    return set(ets_toWhole(vecA.x, convTypeA), ets_toWhole(vecA.y, convTypeA));
  }

  ets_2DVec& operator+=(const ets_2DVec& vecA) { return set(double(x) + vecA.x, double(y) + vecA.y); }
  ets_2DVec& operator-=(const ets_2DVec& vecA) { return set(double(x) - vecA.x, double(y) - vecA.y); }
  ets_2DVec& operator*=(double factorA) { return set(x * factorA, y * factorA); }
  // The dot product.
  double operator*(const ets_2DVec& vecA) const { return double(x) * vecA.x + double(y) * vecA.y; }
  bool operator==(const ets_2DVec& vecA) const { return this->equal(x, vecA.x) && this->equal(y, vecA.y); }

  // From this vector to the other, in radians from -pi to pi: positive from x to y. 0 when one has no length.
  double angle(const ets_2DVec& vecA) const {
    // Adding 0 makes a negative zero positive, which atan2 would take for the other side of the half turn.
    return std::atan2(double(x) * vecA.y - double(y) * vecA.x + 0.0, *this * vecA + 0.0);
  }

  void fields(ebs_Fields& fieldsA) { fieldsA.text("( ").value(x).text(", ").value(y).text(" )"); }
  ebs_VALUE_CLASS;

 private:
  ets_2DVec& set(double xA, double yA) {
    x = ebs_toNumber<Type>(xA);
    y = ebs_toNumber<Type>(yA);
    return *this;
  }
};

template <class Type>
struct ets_3DVec : ets_Point<ets_3DVec<Type>> {
  Type x = 0;
  Type y = 0;
  Type z = 0;

  ets_3DVec() = default;
  ets_3DVec(Type xA, Type yA, Type zA) : x(xA), y(yA), z(zA) {}
  explicit ets_3DVec(const ets_2DVec<Type>& vecA) : x(vecA.x), y(vecA.y) {}
  template <class Other>
  explicit(ets_narrows<Type, Other>) ets_3DVec(const ets_3DVec<Other>& vecA)
      : x(ebs_toNumber<Type>(vecA.x)), y(ebs_toNumber<Type>(vecA.y)), z(ebs_toNumber<Type>(vecA.z)) {}

  // Without z.
  ets_2DVec<Type> xy() const { return {x, y}; }

  ets_3DVec& operator+=(const ets_3DVec& vecA) {
    return set(double(x) + vecA.x, double(y) + vecA.y, double(z) + vecA.z);
  }
  ets_3DVec& operator-=(const ets_3DVec& vecA) {
    return set(double(x) - vecA.x, double(y) - vecA.y, double(z) - vecA.z);
  }
  ets_3DVec& operator*=(double factorA) { return set(x * factorA, y * factorA, z * factorA); }
  // The dot product.
  double operator*(const ets_3DVec& vecA) const { return double(x) * vecA.x + double(y) * vecA.y + double(z) * vecA.z; }
  // The cross product.
  ets_3DVec operator^(const ets_3DVec& vecA) const {
    return ets_3DVec().set(double(y) * vecA.z - double(z) * vecA.y, double(z) * vecA.x - double(x) * vecA.z,
                           double(x) * vecA.y - double(y) * vecA.x);
  }
  bool operator==(const ets_3DVec& vecA) const {
    return this->equal(x, vecA.x) && this->equal(y, vecA.y) && this->equal(z, vecA.z);
  }

  void fields(ebs_Fields& fieldsA) { fieldsA.text("( ").value(x).text(", ").value(y).text(", ").value(z).text(" )"); }
  ebs_VALUE_CLASS;

 private:
  ets_3DVec& set(double xA, double yA, double zA) {
    x = ebs_toNumber<Type>(xA);
    y = ebs_toNumber<Type>(yA);
    z = ebs_toNumber<Type>(zA);
    return *this;
  }
};

using ets_Float2DVec = ets_2DVec<float>;
using ets_Int2DVec = ets_2DVec<int32>;
using ets_Double2DVec = ets_2DVec<double>;
using ets_Float3DVec = ets_3DVec<float>;
using ets_Int3DVec = ets_3DVec<int32>;
using ets_Double3DVec = ets_3DVec<double>;

// What the arrays of points, matrices and the like have in common: == compares the elements.
template <class Self, class Element>
class ets_ElementArr : public ebs_TypedArr<Self, Element> {
 public:
  using ebs_TypedArr<Self, Element>::ebs_TypedArr;

 protected:
  bool equals(const ebs_Object& objectA) const override {
    const Self* const other = dynamic_cast<const Self*>(&objectA);
    return other && this->isEqual(*other);
  }
};

class ets_Float3DVecArr : public ets_ElementArr<ets_Float3DVecArr, ets_Float3DVec> {
  ebs_CLASS(ets_Float3DVecArr, ":");
  using ets_ElementArr::ets_ElementArr;

  void fields(ebs_Fields& fieldsA) override;
};

class ets_Float2DVecArr : public ets_ElementArr<ets_Float2DVecArr, ets_Float2DVec> {
  ebs_CLASS(ets_Float2DVecArr, ":");
  using ets_ElementArr::ets_ElementArr;
  // Without the z of the points.
  explicit ets_Float2DVecArr(const ets_Float3DVecArr& arrA);

  // Becomes the points of arrA as they lie in the section cropA after it was scaled to widthA x heightA.
  void setCropResized(const ets_Float2DVecArr& arrA, const ets_FloatRect& cropA, int32 widthA, int32 heightA);
  void map(const ets_VectorMap2D& mapA);
};

// Also read texts that begin with "Int2DVec array size =", or "Int3DVec array size =", in place of "size =".
class ets_Int2DVecArr : public ets_ElementArr<ets_Int2DVecArr, ets_Int2DVec> {
  ebs_CLASS(ets_Int2DVecArr, ":");
  using ets_ElementArr::ets_ElementArr;

  void fields(ebs_Fields& fieldsA) override;
};

class ets_Int3DVecArr : public ets_ElementArr<ets_Int3DVecArr, ets_Int3DVec> {
  ebs_CLASS(ets_Int3DVecArr, ":");
  using ets_ElementArr::ets_ElementArr;

  void fields(ebs_Fields& fieldsA) override;
};

using ets_Double2DVecArr = ert_TmplArr<ets_Double2DVec>;
