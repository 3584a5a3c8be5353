#pragma once

#include "foundation/ebs/Arrays.h"

// Vectors of any size: features, jets, parameters. They are arrays that also compute.

// What the vectors of floats and doubles have in common.
template <class Self, class Arr>
class ets_TypedVec : public Arr {
 public:
  using Type = typename Arr::value_type;
  using Arr::Arr;
  using Arr::kType;

  // An empty vector stands for 0. Vectors of other sizes are refused.
  Self& operator+=(const Self& vecA) { return add(vecA, 1, "+="); }
  Self& operator-=(const Self& vecA) { return add(vecA, -1, "-="); }
  Self& operator*=(Type factorA);

  friend Self operator+(Self aA, const Self& bA) { return std::move(aA += bA); }
  friend Self operator-(Self aA, const Self& bA) { return std::move(aA -= bA); }
  friend Self operator-(Self vecA) { return std::move(vecA *= -1); }
  friend Self operator*(Self vecA, Type factorA) { return std::move(vecA *= factorA); }
  friend Self operator*(Type factorA, Self vecA) { return std::move(vecA *= factorA); }

  // The squared length.
  Type norm2() const { return ebs_dotProduct(this->data(), this->data(), this->size()); }
  // Scales to unit length, unless the length is 0.
  void normalize();
  Self normalized() const;

  // The elements from offsetA on, at most sizeA.
  Self subVec(int32 sizeA, int32 offsetA) const;

 private:
  Self& self() { return static_cast<Self&>(*this); }
  const Self& self() const { return static_cast<const Self&>(*this); }
  Self& add(const Self& vecA, Type signA, const char* operatorA);
};

// Also takes the values of a float array and of any other vector; of complex numbers the magnitudes.
class ets_FloatVec : public ets_TypedVec<ets_FloatVec, ebs_FloatArr> {
  ebs_CLASS(ets_FloatVec);
  using ets_TypedVec::ets_TypedVec;
  explicit ets_FloatVec(const ebs_Object& objectA) { *this = objectA; }

 protected:
  bool convertFrom(const ebs_Object& objectA) override;
};

// Also takes the values of any other vector but a compact one.
class ets_DoubleVec : public ets_TypedVec<ets_DoubleVec, ebs_DoubleArr> {
  ebs_CLASS(ets_DoubleVec);
  using ets_TypedVec::ets_TypedVec;

 protected:
  bool convertFrom(const ebs_Object& objectA) override;
};

// The products of rows with a vector, the same numbers as ebs_dotProduct gives. rowAtA( i ) tells where row i begins.
// Eight sums grow side by side, so that no addition waits for the one before it.
template <class Type, class RowAt>
void ets_rowsTimesVector(RowAt rowAtA, int32 rowsA, const Type* vecA, int32 sizeA, Type* productsA) {
  constexpr int32 kBlock = 8;
  int32 row = 0;
  for (; row + kBlock <= rowsA; row += kBlock) {
    const Type* rows[kBlock];
    Type sums[kBlock] = {};
    for (int32 k = 0; k < kBlock; ++k) rows[k] = rowAtA(row + k);
    for (int32 i = 0; i < sizeA; ++i) {
      for (int32 k = 0; k < kBlock; ++k) sums[k] += rows[k][i] * vecA[i];
    }
    std::copy_n(sums, kBlock, productsA + row);
  }
  for (; row < rowsA; ++row) productsA[row] = ebs_dotProduct(rowAtA(row), vecA, sizeA);
}

class ets_ComplexVec : public ebs_ComplexArr {
  ebs_CLASS(ets_ComplexVec);
  using ebs_ComplexArr::ebs_ComplexArr;
};

class ets_AbsPhaseVec : public ebs_AbsPhaseArr {
  ebs_CLASS(ets_AbsPhaseVec);
  using ebs_AbsPhaseArr::ebs_AbsPhaseArr;
};
