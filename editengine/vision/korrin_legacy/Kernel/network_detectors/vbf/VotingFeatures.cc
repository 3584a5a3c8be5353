/*
 * Scores a patch by letting stored bit patterns vote for or against it. Reading the fields ends in
 * checkIntegrity(), which holds the array sizes against each other and the patch width, because
 * the scoring loops step through the arrays without looking at their bounds. Two of the features
 * add integer weights, the third floating point ones.
 */
#include "network_detectors/vbf/VotingFeatures.h"

#include "foundation/ebs/Bits.h"

void vbf_LooseFeature::fields(ebs_Fields& fieldsA) {
  beginFields(fieldsA);
  fieldsA("data =            ", dataE);
  fieldsA("activity factor = ", activityFactorE);
  if (fieldsA.reading()) checkIntegrity();
}

void vbf_LooseFeature::checkIntegrity() const {
  checkSize();
  for (int32 i = 0; i < dataE.size(); i += 3) {
    // The first test refuses an incomplete last triple before its column is used. In a patch 24
    // wide, a 2x4 pattern may start at column 22 but not at 23.
    if (i + 3 > dataE.size() || (dataE[i] & 0xFF) + columns() > patchWidthE) {
      throw ert_Error("void %s::checkIntegrity() const:\ninvalid pattern %i", classId().name(), i / 3);
    }
  }
}

uint32 vbf_LooseFeature::sum(const uint32* patchA) const {
  uint32 sum = 0;
  for (const int16* entry = dataE.begin(); entry < dataE.end(); entry += 3) {
    const uint32 place = uint16(entry[0]), test = uint16(entry[1]), weight = entry[2];
    const uint32 row = place >> 8;
    // Shifting a 32 bit word by 32 or more is undefined, so such rows count as empty pixels. A
    // place of 0x0503 is column 3, row 5.
    const uint32 found = row < 32 ? pixels(patchA + (place & 0xFF), row) : 0;
    // A test of 0x020F is pattern 0x0F with threshold 2: pixels 0x3F differ in 2 bits and add the
    // weight, 0x7F in 3 and subtract it. Unsigned arithmetic wraps, so negative weights work too.
    sum += ebs_countBits(found ^ (test & 0xFF)) > test >> 8 ? -weight : weight;
  }
  return sum;
}

void vbf_CoverFeature::fields(ebs_Fields& fieldsA) {
  beginFields(fieldsA);
  fieldsA("ptn arr =         ", ptnArrE);
  fieldsA("tfc arr =         ", tfcArrE);
  fieldsA("activity factor = ", activityFactorE);
  if (fieldsA.reading()) checkIntegrity();
}

void vbf_CoverFeature::checkIntegrity() const {
  checkSize();
  checkArray("ptn arr", ptnArrE.size(), int64(tfcArrE.size() / 2) * patchWidthE);
}

uint32 vbf_CoverFeature::sum(const uint32* patchA) const {
  const uint32* pattern = vbf_words(ptnArrE);
  uint32 sum = 0;
  for (int32 i = 0; i + 1 < tfcArrE.size(); i += 2, pattern += patchWidthE) {
    const uint32 weight = tfcArrE[i + 1];
    // The cast keeps the comparison signed, so a negative threshold makes the pattern vote against
    // every patch.
    sum += int32(ebs_differingBits(pattern, patchA, 32 * patchWidthE)) > tfcArrE[i] ? -weight : weight;
  }
  return sum;
}

void vbf_FullFeature::fields(ebs_Fields& fieldsA) {
  beginFields(fieldsA, true);
  fieldsA("mp arr =       ", mpArrE);
  fieldsA("thr arr =      ", thrArrE);
  fieldsA("ffc arr =      ", ffcArrE);
  if (fieldsA.reading()) checkIntegrity();
}

void vbf_FullFeature::checkIntegrity() const {
  checkSize();
  checkArray("mp arr", mpArrE.size(), 2 * int64(ffcArrE.size()) * patchWidthE);
  checkArray("thr arr", thrArrE.size(), ffcArrE.size());
}

float vbf_FullFeature::activity(const uint32* patchA) const {
  const uint32* column = vbf_words(mpArrE);
  float activity = 0;
  for (int32 i = 0; i < ffcArrE.size(); ++i) {
    int32 differing = 0;
    // Pixels outside the mask do not count: mask 0x0F, pattern 0x05 and patch 0xF4 differ in one
    // bit. The column pointer runs on from one pattern to the next.
    for (int32 x = 0; x < patchWidthE; ++x, column += 2)
      differing += ebs_countBits((column[1] ^ patchA[x]) & column[0]);
    activity += thrArrE[i] >= differing ? ffcArrE[i] : -ffcArrE[i];
  }
  return activity;
}
