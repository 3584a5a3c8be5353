#pragma once

#include "recognition/vfh/BitCues.h"

// Block matching: compares two pictures of bits by where patches of the first lie in the second. Patches that have
// moved much as their neighbours did belong together: the more of them, the more alike the pictures are.
class vfh_BitImgRelator : public evc_Relator {
  ebs_CLASS(vfh_BitImgRelator);

  void fields(ebs_Fields& fieldsA) override;
  using evc_Relator::sim;
  float sim(const evc_Cue& cue1A, const evc_Cue& cue2A) const override;

  int32 patchWidthE = 32;  // or 16
  int32 searchWidthE = 96;
  int32 maxDevE = 0;                      // neighbours belong together when they moved alike but for less than this
  ebs_RefTo<egp_SpatialGraph> refGraphE;  // the patches' places, row by row, and landmarks that bring them onto a face
  int32 patchBitE = 12;                   // the group of the places; -1: all nodes
  int32 colsE = 0;                        // how many places are in a row
};

// The same with patches of 32 x 32 pixels side by side, whatever the landmarks.
class vfh_BitImgRigid32Relator : public evc_Relator {
  ebs_CLASS(vfh_BitImgRigid32Relator);

  void fields(ebs_Fields& fieldsA) override;
  using evc_Relator::sim;
  float sim(const evc_Cue& cue1A, const evc_Cue& cue2A) const override;

  // The grid, in units of 32 pixels. There is another patch around it on all sides.
  int32 xbE = 0;
  int32 ybE = 0;
  int32 colsE = 0;
  int32 rowsE = 0;
  int32 maxDevE = 0;
  bool symmetricE = false;  // also looks for patches of the second picture in the first

 private:
  float oneWaySim(const vfh_BitImgCue& cue1A, const vfh_BitImgCue& cue2A) const;
};

// Compares vfh_BitVecArrCues, also as templates.
class vfh_BitVecArrCueRelator : public evc_Relator {
  ebs_CLASS(vfh_BitVecArrCueRelator);

  void fields(ebs_Fields& fieldsA) override;
  using evc_Relator::sim;
  float sim(const uint32* arr1A, int32 size1A, const uint32* arr2A, int32 size2A) const override;
};

// How far the displacements of a grid agree, from 0 to 1: groups of linked neighbours count their size less 2.
float vfh_coherence(const ets_Int2DVecArr& dispArrA, int32 colsA, int32 maxDevA);
