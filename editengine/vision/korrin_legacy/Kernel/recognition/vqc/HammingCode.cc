#include "recognition/vqc/HammingCode.h"

#include <array>
#include <bit>

#include "foundation/ert/Error.h"

namespace {

constexpr int32 kMaxWordBits = 25;

uint32 parity(uint32 wordA) { return std::popcount(wordA) & 1; }

bool isInside(std::span<const uint32> wordsA, int32 indexA) { return indexA >= 0 && size_t(indexA) < wordsA.size(); }

struct Diagnosis {
  vqc_HammingResult result;
  uint32 parity;         // what belongs into the pair, when the array is sound or correctable
  uint32 word, bit = 0;  // the wrong bit; none when the mask is 0
};

Diagnosis diagnose(std::span<const uint32> wordsA, int32 posIdxA, int32 negIdxA) {
  if (!isInside(wordsA, posIdxA) || !isInside(wordsA, negIdxA)) return {vqc_BAD_POSITION, 0, 0};
  const uint32 first = wordsA[posIdxA], second = 0 - wordsA[negIdxA];
  const uint32 found = vqc_hammingParity(wordsA, posIdxA, negIdxA);
  // Whatever became of the other copy, the rest is sound when it fits one of them.
  if (first == found || second == found) return {first == second ? vqc_SOUND : vqc_CORRECTABLE, found, 0};
  if (first != second && parity(first) == parity(second)) return {vqc_UNCORRECTABLE, 0, 0};
  const uint32 stored = parity(first) == 0 ? first : second;
  const uint32 syndrome = stored ^ found;
  if (parity(stored) || !(syndrome & 2)) return {vqc_UNCORRECTABLE, 0, 0};
  const uint32 word = syndrome >> 7;
  if (word >= wordsA.size()) return {vqc_BAD_POSITION, 0, 0};
  return {vqc_CORRECTABLE, stored, word, uint32(1) << (syndrome >> 2 & 31)};
}

}  // namespace

uint32 vqc_hammingParity(std::span<const uint32> wordsA, int32 posIdxA, int32 negIdxA) {
  const int32 wordBits = std::bit_width(wordsA.size());
  if (wordBits > kMaxWordBits) {
    throw ert_Error("%s:\nArray size (%i) too large for encoding",
                    "uint32 vqc_hammingParity( const uint32* dataA, int32 sizeA, int32 posIdxA, int32 negIdxA )",
                    int32(wordsA.size()));
  }
  uint32 all = 0;
  std::array<uint32, kMaxWordBits> byWordBit{};
  for (uint32 w = 0; w < wordsA.size(); ++w) {
    if (int32(w) == posIdxA || int32(w) == negIdxA) continue;
    all ^= wordsA[w];
    for (int32 u = 0; u < wordBits; ++u) byWordBit[u] ^= w >> u & 1 ? wordsA[w] : 0;
  }
  uint32 code = parity(all) << 1;
  constexpr uint32 kByBitBit[] = {0xAAAAAAAA, 0xCCCCCCCC, 0xF0F0F0F0, 0xFF00FF00, 0xFFFF0000};
  for (int32 t = 0; t < 5; ++t) code |= parity(all & kByBitBit[t]) << (2 + t);
  for (int32 u = 0; u < wordBits; ++u) code |= parity(byWordBit[u]) << (7 + u);
  return code | parity(code);
}

void vqc_hammingSetup(std::span<uint32> wordsA, int32 posIdxA, int32 negIdxA) {
  for (const bool isPos : {true, false}) {
    const int32 index = isPos ? posIdxA : negIdxA;
    if (isInside(wordsA, index)) continue;
    throw ert_Error("%s:\n%s (%i) out of range [0, %i].\n",
                    "void vqc_hammingSetup( uint32* dataA, int32 sizeA, int32 posIdxA, int32 negIdxA )",
                    isPos ? "posIdxA" : "negIdxA", index, int32(wordsA.size()) - 1);
  }
  wordsA[posIdxA] = vqc_hammingParity(wordsA, posIdxA, negIdxA);
  wordsA[negIdxA] = 0 - wordsA[posIdxA];
}

vqc_HammingResult vqc_hammingTest(std::span<const uint32> wordsA, int32 posIdxA, int32 negIdxA) {
  return diagnose(wordsA, posIdxA, negIdxA).result;
}

vqc_HammingResult vqc_hammingRepair(std::span<uint32> wordsA, int32 posIdxA, int32 negIdxA) {
  const Diagnosis diagnosis = diagnose(wordsA, posIdxA, negIdxA);
  if (diagnosis.result == vqc_CORRECTABLE) {
    wordsA[diagnosis.word] ^= diagnosis.bit;
    wordsA[posIdxA] = diagnosis.parity;
    wordsA[negIdxA] = 0 - diagnosis.parity;
  }
  return diagnosis.result;
}
