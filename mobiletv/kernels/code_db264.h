#pragma once

#include "mobiletv/codegen/code_compiler.h"

// The H.264 deblocking filter for one edge of a macroblock.
//
//   LumaDeblockKernel vertical, horizontal;
//   code_build_luma_deblock(vertical, 1, stride);
//   code_build_luma_deblock(horizontal, stride, 1);
//   vertical(pix, strengths, alpha, beta, tc0, stride);
//
// pix is the first sample right of a vertical edge or below a horizontal one; 16 lines of luma across the edge are
// filtered, or 8 of U and the 8 of V that lie plane_gap bytes further. With NEON, all samples up to four from the edge
// are read and up to that many written back unchanged.
//
// The strengths are one byte for each quarter of the edge, the first one on top: 0 leaves the lines alone, 1 to 3
// filter them within tc0[strength], where tc0 points at four signed bytes and the first is -1. A last byte of 4 selects
// the strong filter for the whole edge. alpha and beta are the standard's thresholds, not indices.
using LumaDeblockKernel =
    Kernel<void(uint8_t* pix, uint32_t strengths, int alpha, int beta, const int8_t* tc0, int stride)>;
using ChromaDeblockKernel =
    Kernel<void(uint8_t* pix, uint32_t strengths, int alpha_u, int beta_u, int alpha_v, int beta_v, const int8_t* tc0_u,
                const int8_t* tc0_v, int stride, int plane_gap)>;

// These build the kernel with the generator for this processor. They take the distance in bytes of samples across the
// edge, and along it.
void code_build_luma_deblock(LumaDeblockKernel& kernel, int across, int along);
void code_build_chroma_deblock(ChromaDeblockKernel& kernel, int across, int along, int plane_gap);

class CodeDB264C {
 public:
  static void do_deblock(CodeContext*, int across, int along);
};
class CodeChromaDB264C {
 public:
  static void do_deblock(CodeContext*, int across, int along, int plane_gap);
};

// With NEON: 1 for vertical edges, anything else for horizontal ones.
class CodeDB264Neon {
 public:
  static void do_deblock(CodeContext*, int across);
};
class CodeChromaDB264Neon {
 public:
  static void do_deblock(CodeContext*, int across);
};
