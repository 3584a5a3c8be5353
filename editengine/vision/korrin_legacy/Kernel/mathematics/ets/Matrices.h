#pragma once

#include "mathematics/ets/Maps.h"

// Arrays of vectors, which may differ in size.

template <class Self, class Vec, class Base>
class ets_TypedVecArr : public Base, public ert_TmplArr<Vec> {
 public:
  ets_TypedVecArr() = default;
  explicit ets_TypedVecArr(int32 sizeA) : ert_TmplArr<Vec>(sizeA) {}

  void fields(ebs_Fields& fieldsA) override;
  void free() override { this->clear(); }

 protected:
  // Whether there are as many vectors and each is almost equal.
  bool equals(const ebs_Object& objectA) const override;
};

class ets_FloatVecArr : public ets_TypedVecArr<ets_FloatVecArr, ets_FloatVec, ets_VectorMap> {
  ebs_CLASS(ets_FloatVecArr, ":");
  using ets_TypedVecArr::ets_TypedVecArr;

  // Throws: only matrices map.
  ets_FloatVec map(const ets_FloatVec& inVecA) const override;
};

class ets_DoubleVecArr : public ets_TypedVecArr<ets_DoubleVecArr, ets_DoubleVec, ebs_Object> {
  ebs_CLASS(ets_DoubleVecArr, ":");
  using ets_TypedVecArr::ets_TypedVecArr;
};

// Matrices are the arrays of their rows, which all have the same size: mat[ i ][ j ]. They are written as such arrays.
// Flags of success may be null.

template <class Self, class Vec, class VecArr>
class ets_TypedMat : public VecArr {
 public:
  using Type = typename Vec::Type;

  ets_TypedMat() = default;
  ets_TypedMat(int32 widthA, int32 heightA) { size(widthA, heightA); }

  void fields(ebs_Fields& fieldsA) override;

  // The elements are neither kept nor cleared.
  void size(int32 widthA, int32 heightA);
  int32 cols() const { return height() > 0 ? (*this)[0].size() : 0; }
  int32 height() const { return ert_TmplArr<Vec>::size(); }
  void fill(Type valueA);
  void setIdentity(int32 sizeA);

  // These throw when the sizes do not match.
  Self operator+(const Self& matA) const { return combined(matA, 1); }
  Self operator-(const Self& matA) const { return combined(matA, -1); }
  Self operator*(const Self& matA) const;
  Vec operator*(const Vec& vecA) const;
  Self operator*(Type factorA) const;

  Self transposed() const;
  Vec column(int32 indexA) const;
  void column(int32 indexA, const Vec& colA);

  // These throw when the matrix is empty or not square. A singular matrix clears the flag; the result is then partial.
  Self inverse(bool* successPtrA = nullptr) const;
  // The solution x of this matrix * x = vecA.
  Vec solve(const Vec& vecA, bool* successPtrA = nullptr) const;
  // A singular matrix is kept.
  void invert(bool* successPtrA = nullptr);

 private:
  const Self& self() const { return static_cast<const Self&>(*this); }
  Self combined(const Self& matA, Type factorA) const;
  void checkSquare(const char* resultA, const char* functionA) const;
};

// Also takes the other matrices: double, sparse and compact ones.
class ets_FloatMat : public ets_TypedMat<ets_FloatMat, ets_FloatVec, ets_FloatVecArr> {
  ebs_CLASS(ets_FloatMat);
  using ets_TypedMat::ets_TypedMat;

  ets_FloatVec map(const ets_FloatVec& inVecA) const override { return *this * inVecA; }

 protected:
  bool convertFrom(const ebs_Object& objectA) override;
};

class ets_DoubleMat : public ets_TypedMat<ets_DoubleMat, ets_DoubleVec, ets_DoubleVecArr> {
  ebs_CLASS(ets_DoubleMat);
  using ets_TypedMat::ets_TypedMat;
  explicit ets_DoubleMat(const ets_FloatMat& matA);
};
