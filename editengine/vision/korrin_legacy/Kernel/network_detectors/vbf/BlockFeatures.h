#pragma once

#include "network_detectors/vbf/Feature.h"

// Features that compare each small block of the patch with a stored pattern, count the pixels that differ, and score
// the blocks that match: those with less than 8 of 8 pixels (or 16 of up to 16) differing, after an offset of their own
// has been added. The names tell how:
//
//   2x4         columns x rows of a block
//   Dns         dense: a block begins at every column, with a unit of words for each, and at every row
//   Tld         tiled: a unit serves 8 columns, in which four blocks stand beside each other, and 8 below each other
//   L01         counts matches that a word enables
//   L04, L06    adds a weight of 4 or 6 bits for each match
//   I04         looks up four matches at a time in a table
//   W16         adds a weight of 16 bits for each block that does not match
//   N           several layers of units
//
// The words of a unit, each with a bit for every row r at which a block begins:
//   ptn         the expected pixels, for each column of the block from its first to its last row
//   off x 4     the offsets: that of row r is nibble r / 4 of word r % 4
//   planes      the weights, one bit of each in a word, the heaviest first (L01: what is enabled)
// In tiled units each block column pair has ptn, ptn, off; there the patterns are the pixels themselves, and nibble n
// of off belongs to the block in rows 4 n to 4 n + 3.

// Dense blocks with weights.
template <int32 kWidth, int32 kHeight, int32 kPlanes>
class vbf_DenseFeature : public vbf_WordFeature {
 protected:
  bool hasShortLabels() const override { return kPlanes > 1; }
  void checkIntegrity() const override;
  uint32 sum(const uint32* patchA) const override;

  int32 layersE = 1;
};

class vbf_L01Dns2x4Ftr : public vbf_DenseFeature<2, 4, 1> {
  ebs_CLASS(vbf_L01Dns2x4Ftr);
};

class vbf_L04Dns2x4Ftr : public vbf_DenseFeature<2, 4, 4> {
  ebs_CLASS(vbf_L04Dns2x4Ftr);
};

class vbf_L04Dns3x3Ftr : public vbf_DenseFeature<3, 3, 4> {
  ebs_CLASS(vbf_L04Dns3x3Ftr);
};

class vbf_L06Dns3x3Ftr : public vbf_DenseFeature<3, 3, 6> {
  ebs_CLASS(vbf_L06Dns3x3Ftr);
};

class vbf_L06Dns4x4Ftr : public vbf_DenseFeature<4, 4, 6> {
  ebs_CLASS(vbf_L06Dns4x4Ftr);
};

class vbf_L06DnsNx4x4Ftr : public vbf_DenseFeature<4, 4, 6> {
  ebs_CLASS(vbf_L06DnsNx4x4Ftr);

  vbf_L06DnsNx4x4Ftr() { layersE = 0; }

  void fields(ebs_Fields& fieldsA) override;
};

// Without offsets: a block matches when all its pixels differ from the pattern.
class vbf_L04Dns2x2Ftr : public vbf_PatchFeature {
  ebs_CLASS(vbf_L04Dns2x2Ftr);

  void fields(ebs_Fields& fieldsA) override;
  using vbf_Feature::activity;
  float activity(const uint32* patchA) const override;

 private:
  void checkIntegrity() const;

  ebs_IntArr dataArrE;
  float wShiftE = 0;  // what each match counts beside its weight
  float activityFactorE = 0;
};

// Tiles with weights.
template <int32 kPlanes>
class vbf_TiledFeature : public vbf_WordFeature {
 protected:
  void checkIntegrity() const override;
  uint32 sum(const uint32* patchA) const override;
};

class vbf_L01Tld2x4Ftr : public vbf_TiledFeature<1> {
  ebs_CLASS(vbf_L01Tld2x4Ftr);
};

class vbf_L04Tld2x4Ftr : public vbf_TiledFeature<4> {
  ebs_CLASS(vbf_L04Tld2x4Ftr);
};

// Blocks with tables: 16 entries for each nibble of each unit's matches.
class vbf_TableFeature : public vbf_WordFeature {
 protected:
  // The last fields of each class.
  void tableFields(ebs_Fields& fieldsA);
  void checkTable(int64 neededA) const { checkArray("table", tableE.size(), neededA); }

  ebs_ShortArr tableE;
};

// Dense blocks of 2 columns; those of 2 rows as in vbf_L04Dns2x2Ftr.
template <int32 kHeight>
class vbf_DenseTableFeature : public vbf_TableFeature {
 public:
  void fields(ebs_Fields& fieldsA) override;

 protected:
  void checkIntegrity() const override;
  uint32 sum(const uint32* patchA) const override;
};

class vbf_I04Dns2x2Ftr : public vbf_DenseTableFeature<2> {
  ebs_CLASS(vbf_I04Dns2x2Ftr);
};

class vbf_I04Dns2x4Ftr : public vbf_DenseTableFeature<4> {
  ebs_CLASS(vbf_I04Dns2x4Ftr);
};

class vbf_I04Tld2x4Ftr : public vbf_TableFeature {
  ebs_CLASS(vbf_I04Tld2x4Ftr);

  void fields(ebs_Fields& fieldsA) override;

 protected:
  void checkIntegrity() const override;
  uint32 sum(const uint32* patchA) const override;

 private:
  // Streams of version 1.00 hold patterns and offsets apart.
  void readApart(ebs_Fields& fieldsA);
};

// Square dense blocks whose weights count when they do not match.
template <int32 kSide>
class vbf_MismatchFeature : public vbf_SumFeature {
 public:
  void fields(ebs_Fields& fieldsA) override;

 protected:
  uint32 sum(const uint32* patchA) const override;

 private:
  void checkIntegrity() const;

  ebs_IntArr ptnArrE;
  ebs_IntArr thrArrE;    // the offsets
  ebs_ShortArr ffcArrE;  // weights for each row at which a block of a patch of 32 rows can begin
  int32 sumOffsE = 0;    // taken from the sum
};

class vbf_W16Dns3x3Ftr : public vbf_MismatchFeature<3> {
  ebs_CLASS(vbf_W16Dns3x3Ftr);
};

class vbf_W16Dns4x4Ftr : public vbf_MismatchFeature<4> {
  ebs_CLASS(vbf_W16Dns4x4Ftr);
};
