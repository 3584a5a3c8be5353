#include "mathematics/ets/CompactVec.h"

void ets_CompactVec::fields(ebs_Fields& fieldsA) {
  ebs_Object::fields(fieldsA);
  fieldsA.version(100, staticClassId());
  fieldsA("size =       ", sizeE);
  fieldsA("bits =       ", bitsE);
  fieldsA("bwd factor = ", bwdFactorE);
  fieldsA("data arr =   ", dataArrE);
  if (fieldsA.reading() &&
      (bitsE < 2 || bitsE > 16 || sizeE < 0 || int64(sizeE) * bitsE > int64(dataArrE.size()) * 16)) {
    fieldsA.in().error("%i words cannot hold %i elements of %i bits", dataArrE.size(), sizeE, bitsE);
  }
}

void ets_CompactVec::create(const ets_FloatVec& vecA, int32 bitsA) {
  if (bitsA < 2 || bitsA > 16) {
    throw ert_Error("%s\nbitsA > 16 or bitsA < 2 not supported",
                    "void ets_CompactVec::create( const ets_FloatVec& vecA, int32 bitsA )");
  }
  double max = 0;
  for (const float element : vecA) max = std::max(max, std::fabs(double(element)));
  const int32 maxInteger = (1 << (bitsA - 1)) - 1;
  const double factor = max > 0 ? maxInteger / max : 1;

  sizeE = vecA.size();
  bitsE = bitsA;
  bwdFactorE = max / (double(maxInteger) * (1 << (16 - bitsA)));
  dataArrE.size(static_cast<int32>(int64(bitsA) * sizeE / 16) + 1);
  int16* word = dataArrE.data();
  uint32 buffer = 0;
  int32 filled = 0;
  for (const float element : vecA) {
    const uint32 integer = ebs_round(factor * element);
    buffer |= (integer & ((1u << bitsA) - 1)) << filled;
    filled += bitsA;
    if (filled >= 16) {
      *word++ = static_cast<int16>(buffer);
      buffer >>= 16;
      filled -= 16;
    }
  }
  *word = static_cast<int16>(buffer);
}

ets_FloatVec ets_CompactVec::expanded() const {
  ets_FloatVec vec(sizeE);
  ets_PackedIntegers packed = integers();
  for (float& element : vec) element = packed.next() * bwdFactorE;
  return vec;
}

float ets_CompactVec::operator*(const ets_CompactVec& vecA) const {
  if (vecA.sizeE != sizeE) {
    throw ert_Error("%s:\nVectors have different size\n",
                    "float ets_CompactVec::operator*( const ets_CompactVec& vecA )");
  }
  ets_PackedIntegers own = integers(), other = vecA.integers();
  double sum = 0;
  for (int32 i = 0; i < sizeE; ++i) sum += double(own.next()) * other.next();
  return sum * bwdFactorE * vecA.bwdFactorE;
}

float ets_CompactVec::operator*(const float* floatsA) const {
  ets_PackedIntegers packed = integers();
  double sum = 0;
  for (int32 i = 0; i < sizeE; ++i) sum += double(packed.next()) * floatsA[i];
  return sum * bwdFactorE;
}
