#include "foundation/ebs/Bits.h"

#include <gtest/gtest.h>

namespace {

// Against one bit after the other, with words that also differ behind the last bit.
TEST(Bits, CountsThoseThatDiffer) {
  ebs_IntArr a(5), b(5);
  uint32 seed = 1;
  for (ebs_IntArr* arr : {&a, &b}) {
    for (int32& word : *arr) word = int32(seed = ebs_randomInt(seed));
  }
  const auto bit = [](const ebs_IntArr& arrA, int32 i) { return uint32(arrA[i / 32]) >> i % 32 & 1; };
  uint32 expected = 0;
  for (int32 bits = 0; bits < 160; ++bits) {
    EXPECT_EQ(ebs_differingBits(a, b, bits), expected) << bits;
    expected += bit(a, bits) != bit(b, bits);
  }
  EXPECT_EQ(ebs_differingBits(a, b, 160), expected);
}

TEST(Bits, TellPositiveNumbers) {
  ert_TmplArr<float> numbers(33);
  std::fill(numbers.begin(), numbers.end(), -1.0f);
  numbers[0] = 0;
  numbers[1] = numbers[31] = numbers[32] = 0.5f;
  const ebs_IntArr words = ebs_positiveBits(numbers);
  EXPECT_EQ(words, (ebs_IntArr{int32(0x80000002), 1}));
}

}  // namespace
