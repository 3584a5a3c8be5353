#include "network_detectors/vbf/PixelFeatures.h"

#include "foundation/ebs/Bits.h"

void vbf_L00Tld1x1Ftr::checkIntegrity() const {
  checkSize();
  checkWords(patchWidthE / 4 * 4);
}

uint32 vbf_L00Tld1x1Ftr::sum(const uint32* patchA) const {
  return ebs_differingBits(patchA, vbf_words(dataArrE), patchWidthE / 4 * 128);
}

void vbf_L01Tld1x1Ftr::checkIntegrity() const {
  checkSize();
  checkWords(patchWidthE / 4 * 8);
}

uint32 vbf_L01Tld1x1Ftr::sum(const uint32* patchA) const {
  const uint32* const words = vbf_words(dataArrE);
  uint32 sum = 0;
  for (int32 x = 0; x < patchWidthE / 4 * 4; ++x) sum += ebs_countBits((patchA[x] ^ words[2 * x]) & words[2 * x + 1]);
  return sum;
}

void vbf_ReducedFeature::checkIntegrity() const {
  checkSize();
  checkWords(patchWidthE / 4 * 2);
}

uint32 vbf_ReducedFeature::sum(const uint32* patchA) const {
  constexpr uint32 kEven = 0x55555555;
  const uint32* unit = vbf_words(dataArrE);
  uint32 sum = 0;
  for (int32 x = 0; x + 4 <= patchWidthE; x += 4, unit += 2) {
    const uint32* const columns = patchA + x;
    // The left two columns in the even bits, the right two in the odd ones.
    const auto upper = [&](int32 i) { return (columns[i] & kEven) | (columns[i + 2] & kEven) << 1; };
    const auto lower = [&](int32 i) { return (columns[i] >> 1 & kEven) | (columns[i + 2] & ~kEven); };
    const uint32 blocks = reduce(upper(0), upper(1), lower(0), lower(1));
    sum += ebs_countBits((blocks ^ unit[0]) & unit[1]);
  }
  return sum;
}

void vbf_CompactFeature::fields(ebs_Fields& fieldsA) {
  ebs_Object::fields(fieldsA);
  fieldsA.version(100, classId());
  int16 width = patchWidthE, height = patchHeightE;
  fieldsA("patch width =     ", width);
  fieldsA("patch height =    ", height);
  fieldsA("x off =           ", xOffE);
  fieldsA("y off =           ", yOffE);
  patchWidthE = width;
  patchHeightE = height;
  fieldsA("data arr =        ", dataArrE);
  fieldsA("activity factor = ", activityFactorE);
  if (fieldsA.reading()) checkIntegrity();
}

void vbf_CompactFeature::checkOffsets() const {
  checkSize();
  if (xOffE >= 0 && xOffE <= std::max(patchWidthE - 1, 0) && yOffE >= 0) return;
  throw ert_Error("void %s::checkIntegrity() const:\ninvalid offset (%i, %i)", classId().name(), xOffE, yOffE);
}

template <int32 kPlanes>
void vbf_Compact4x4Feature<kPlanes>::checkIntegrity() const {
  checkOffsets();
  checkWords(patchWidthE / 16 * (1 + kPlanes));
}

template <int32 kPlanes>
uint32 vbf_Compact4x4Feature<kPlanes>::blocks(const uint32* patchA, int32 columnA) const {
  // Counts the pixels of eight blocks at once: up to 4 in a nibble for one column, up to 16 in a byte for all.
  uint32 even = 0, odd = 0;
  for (int32 i = 0; i < 4; ++i) {
    uint32 counts = column(patchA, columnA + i);
    counts -= counts >> 1 & 0x55555555;
    counts = (counts & 0x33333333) + (counts >> 2 & 0x33333333);
    even += counts & 0x0F0F0F0F;
    odd += counts >> 4 & 0x0F0F0F0F;
  }
  // From 8 on, 8 more reach the fifth bit.
  constexpr uint32 kEights = 0x08080808, kFifthBits = 0x10101010;
  return ((even + kEights) & kFifthBits) >> 4 | ((odd + kEights) & kFifthBits);
}

template <int32 kPlanes>
uint32 vbf_Compact4x4Feature<kPlanes>::sum(const uint32* patchA) const {
  const uint32* unit = vbf_words(dataArrE);
  uint32 sum = 0;
  for (int32 x = 0; x + 16 <= patchWidthE; x += 16, unit += 1 + kPlanes) {
    uint32 word = 0;
    for (int32 group = 0; group < 4; ++group) word |= blocks(patchA, x + 4 * group) << (3 - group);
    sum += vbf_weigh(word ^ unit[0], unit + 1, kPlanes);
  }
  return sum;
}

template class vbf_Compact4x4Feature<1>;
template class vbf_Compact4x4Feature<4>;

void vbf_L04Cpt6x6Ftr::checkIntegrity() const {
  checkOffsets();
  if (patchWidthE >= 36) throw ert_Error("void %s::checkIntegrity() const:\nmore than 5 groups", classId().name());
  checkWords(patchWidthE > 0 ? 5 : 0);
}

uint32 vbf_L04Cpt6x6Ftr::sum(const uint32* patchA) const {
  if (patchWidthE == 0) return 0;
  // Numbers of 6 bits, one for each row of blocks. They begin so that the needed pixels make them 32.
  constexpr uint32 kStart = 0x0D38D38D, kFirstRows = 0x01041041, kReached = 0x20820820;
  uint32 word = 0;
  for (int32 group = 0; group < patchWidthE / 6; ++group) {
    uint32 counts = kStart;
    for (int32 i = 0; i < 6; ++i) {
      const uint32 pixels = column(patchA, 6 * group + i);
      for (int32 row = 0; row < 6; ++row) counts += pixels >> row & kFirstRows;
    }
    word |= (counts & kReached) >> group;
  }
  const uint32* const unit = vbf_words(dataArrE);
  return vbf_weigh(word ^ unit[0], unit + 1, 4);
}
