#include "foundation/ebs/Bits.h"

uint32 ebs_differingBits(const uint32* aA, const uint32* bA, int32 bitsA) {
  const int32 words = bitsA / 32, rest = bitsA % 32;
  uint32 count = 0;
  for (int32 i = 0; i < words; ++i) count += ebs_countBits(aA[i] ^ bA[i]);
  if (rest > 0) count += ebs_countBits((aA[words] ^ bA[words]) << (32 - rest));
  return count;
}

ebs_IntArr ebs_positiveBits(const ert_TmplArr<float>& numbersA) {
  ebs_IntArr words(ebs_wordCount(numbersA.size()));
  words.fill(0);
  for (int32 i = 0; i < numbersA.size(); ++i) words[i / 32] |= int32(uint32(numbersA[i] > 0) << i % 32);
  return words;
}
