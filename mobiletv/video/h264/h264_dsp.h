#pragma once

#include "mobiletv/kernels/code_chroma_mc264.h"
#include "mobiletv/kernels/code_db264.h"
#include "mobiletv/kernels/code_idct_264.h"
#include "mobiletv/kernels/code_mc264.h"

// The kernels that decode H.264 pictures of one line size, which is compiled into them. They are for a decoding core
// that lets its inner loops be replaced. libavcodec, which H264DecoderFF uses, doesn't: its own loops run there, and
// nothing in the player builds this record.
struct H264DSP {
  // Builds all kernels, unless they are there for this line size already.
  void dsp_init(int new_linesize);

  int linesize = 0;
  Idct264Kernel add_4x4, add_8x8;
  struct {
    ChromaKernel put, average;
  } chroma[3];  // of 8, 4 and 2 columns
  CodeMC264 luma;
  ChromaDeblockKernel deblock_chroma_vertical, deblock_chroma_horizontal;  // edges
  LumaDeblockKernel deblock_luma_vertical, deblock_luma_horizontal;
};
