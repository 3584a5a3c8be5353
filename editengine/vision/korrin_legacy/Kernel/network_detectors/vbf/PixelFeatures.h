#pragma once

#include "network_detectors/vbf/Feature.h"

// Features that count how many bits differ from a stored pattern: of the pixels themselves, or of one bit for each
// block of pixels. The names tell how:
//
//   Tld1x1                 pixels
//   Sum, Raa, Rao, Roo2x2  blocks of 2 x 2 pixels: at least two are set; all; both of a row; any
//   Cpt4x4, Cpt6x6         larger blocks, of which at least half is set, on a grid that begins at an offset
//   L00                    all bits count
//   L01, L04               a mask selects the bits, or each has a weight of 4 bits: planes, the heaviest first

// A unit serves 4 columns, with a pattern for each (L01: and a mask).
class vbf_L00Tld1x1Ftr : public vbf_WordFeature {
  ebs_CLASS(vbf_L00Tld1x1Ftr);

 protected:
  void checkIntegrity() const override;
  uint32 sum(const uint32* patchA) const override;
};

class vbf_L01Tld1x1Ftr : public vbf_WordFeature {
  ebs_CLASS(vbf_L01Tld1x1Ftr);

 protected:
  void checkIntegrity() const override;
  uint32 sum(const uint32* patchA) const override;
};

// A unit serves 4 columns, with a pattern and a mask. Bits 2 k and 2 k + 1 belong to the blocks in rows 2 k and 2 k
// + 1.
class vbf_ReducedFeature : public vbf_WordFeature {
 protected:
  void checkIntegrity() const override;
  uint32 sum(const uint32* patchA) const override;
  // The bit of 32 blocks, given their upper left, upper right, lower left and lower right pixels.
  virtual uint32 reduce(uint32 aA, uint32 bA, uint32 cA, uint32 dA) const = 0;
};

class vbf_L01Sum2x2Ftr : public vbf_ReducedFeature {
  ebs_CLASS(vbf_L01Sum2x2Ftr);

 protected:
  uint32 reduce(uint32 aA, uint32 bA, uint32 cA, uint32 dA) const override {
    return (aA & bA) | (cA & dA) | ((aA | bA) & (cA | dA));
  }
};

class vbf_L01Raa2x2Ftr : public vbf_ReducedFeature {
  ebs_CLASS(vbf_L01Raa2x2Ftr);

 protected:
  uint32 reduce(uint32 aA, uint32 bA, uint32 cA, uint32 dA) const override { return aA & bA & cA & dA; }
};

class vbf_L01Rao2x2Ftr : public vbf_ReducedFeature {
  ebs_CLASS(vbf_L01Rao2x2Ftr);

 protected:
  uint32 reduce(uint32 aA, uint32 bA, uint32 cA, uint32 dA) const override { return (aA & bA) | (cA & dA); }
};

class vbf_L01Roo2x2Ftr : public vbf_ReducedFeature {
  ebs_CLASS(vbf_L01Roo2x2Ftr);

 protected:
  uint32 reduce(uint32 aA, uint32 bA, uint32 cA, uint32 dA) const override { return aA | bA | cA | dA; }
};

// The grid begins at a column and a row, and its columns go on at the left side of the patch.
class vbf_CompactFeature : public vbf_WordFeature {
 public:
  void fields(ebs_Fields& fieldsA) override;

 protected:
  void checkOffsets() const;
  // The next column of the grid, given the number of those before it.
  uint32 column(const uint32* patchA, int32 indexA) const {
    const int32 x = xOffE + indexA;
    return yOffE < 32 ? patchA[x < patchWidthE ? x : x - patchWidthE] >> yOffE : 0;
  }

 private:
  int16 xOffE = 0;
  int16 yOffE = 0;
};

// A unit serves 16 columns. Bit 4 n + 3 - g belongs to the block in their columns 4 g to 4 g + 3 and rows 4 n to 4 n
// + 3.
template <int32 kPlanes>
class vbf_Compact4x4Feature : public vbf_CompactFeature {
 protected:
  void checkIntegrity() const override;
  uint32 sum(const uint32* patchA) const override;

 private:
  // The bits 4 n of the blocks that begin at a column of the grid.
  uint32 blocks(const uint32* patchA, int32 columnA) const;
};

class vbf_L01Cpt4x4Ftr : public vbf_Compact4x4Feature<1> {
  ebs_CLASS(vbf_L01Cpt4x4Ftr);
};

class vbf_L04Cpt4x4Ftr : public vbf_Compact4x4Feature<4> {
  ebs_CLASS(vbf_L04Cpt4x4Ftr);
};

// One unit serves the whole patch. Bit 6 j + 5 - g belongs to the block in columns 6 g to 6 g + 5 and rows 6 j to
// 6 j + 5. Where j is even, a block needs 19 pixels to be set, otherwise 18.
class vbf_L04Cpt6x6Ftr : public vbf_CompactFeature {
  ebs_CLASS(vbf_L04Cpt6x6Ftr);

 protected:
  void checkIntegrity() const override;
  uint32 sum(const uint32* patchA) const override;
};
