#pragma once

#include "images/eim/ImageTrafo.h"
#include "mathematics/vop/VecMaps.h"

// Features from an image's amplitude spectrum: the strength of its frequencies, whatever their phase. Frequencies are
// given in radians per pixel; the higher ones count for more. The outer part of the image fades into its mean.

// The vector is an image, row by row. Throws unless it is square and its width a power of two, from 8 on.
class vop_Fd2AbsVecMap : public vop_VecMap {
  ebs_CLASS(vop_Fd2AbsVecMap);

  void fields(ebs_Fields& fieldsA) override;
  ets_FloatVec map(const ets_FloatVec& inVecA) const override;

  int32 widthE = -1;  // -1: that of a square
  float fMinE = 0;
  float fMaxE = 3.1415927f;
};

// Takes an eim_ByteImage of 32 x 32 pixels. Computes in integers.
class vop_Fourier32ImgVecMap : public eim_ImageVecMap {
  ebs_CLASS(vop_Fourier32ImgVecMap);

  void fields(ebs_Fields& fieldsA) override;
  ets_FloatVec map(const eim_Image& imageA) const override;

  float fMinE = 0;
  float fMaxE = 0;
  bool normalizeE = true;
};
