#include "mobiletv/kernels/code_blit_copy.h"

#include "mobiletv/codegen/cpu_caps.h"
#include "mobiletv/kernels/code_pixel.h"

using namespace arm;

namespace {

// One line in pieces of 1, 2, 4, 8 or 16 bytes.
void copy_piece_neon(const BlitCopy& copy, code_reg dst, const code_reg (&src)[3], int offset, int bytes) {
  const auto load = bytes == 16 ? vld : bytes == 8 ? vld64 : bytes == 4 ? vld32 : bytes == 2 ? vld16 : vld8;
  const auto store = bytes == 16 ? vst : bytes == 8 ? vst64 : bytes == 4 ? vst32 : bytes == 2 ? vst16 : vst8;
  code_m128 line, above, below;
  load(line, src[0], offset);
  if (copy.blend) {
    load(above, src[1], offset);
    load(below, src[2], offset);
    vrhadd(U8, above, above, below);
    vrhadd(U8, line, line, above);
  }
  store(line, dst, offset);
}

void copy_line_neon(const BlitCopy& copy, code_reg dst, const code_reg (&src)[3]) {
  constexpr int kBlock = 64;
  if (copy.bytes >= kBlock) {
    code_var<0> blocks;
    mov(blocks, copy.bytes / kBlock);
    repeat(blocks, 1, NE, [&] {
      for (int i = 0; i < kBlock; i += 16) copy_piece_neon(copy, dst, src, i, 16);
      add(dst, dst, kBlock);
      for (int i = 0; i < (copy.blend ? 3 : 1); ++i) add(src[i], src[i], kBlock);
    });
  }
  int offset = 0;
  const int rest = copy.bytes % kBlock;
  for (int piece = 16; piece; piece /= 2) {
    for (; rest - offset >= piece; offset += piece) copy_piece_neon(copy, dst, src, offset, piece);
    // The last ones together once more with some before them, in place of several smaller pieces.
    if (offset < rest && copy.bytes >= piece) {
      copy_piece_neon(copy, dst, src, rest - piece, piece);
      break;
    }
  }
}

void copy_neon(const BlitCopy& copy, code_reg dst, code_reg src) {
  code_var<0> above, below, lines, to, from[3];
  mov(lines, copy.lines);
  mov(above, src);
  add(below, src, copy.lines > 1 ? copy.src_stride : 0);
  repeat(lines, 1, NE, [&] {
    mov(to, dst);
    mov(from[0], src);
    if (copy.blend) {
      mov(from[1], above);
      mov(from[2], below);
    }
    copy_line_neon(copy, to, {from[0], from[1], from[2]});
    add(dst, dst, copy.dst_stride);
    if (copy.blend) {  // the first and the last line are their own neighbours
      mov(above, src);
      mov(src, below);
      cmp(lines, 2);
      add(below, below, copy.src_stride).when(GT);
    } else {
      add(src, src, copy.src_stride);
    }
  });
}

constexpr int kUnits = 8;  // copied at once

void copy_units(code_reg dst, code_reg src, int offset, int count, int unit, bool aligned) {
  code_var<0> units[kUnits];
  const bool words = unit == 4 && aligned;  // which can be moved several by one instruction
  for (int i = 0; i < count; ++i) {
    const int place = offset + i * unit;
    words ? void(ldr(units[i], src, place)) : code_load_pixel(units[i], src, place, unit);
  }
  for (int i = 0; i < count; ++i) {
    const int place = offset + i * unit;
    words ? void(str(units[i], dst, place)) : code_store_pixel(units[i], dst, place, unit);
  }
}

void copy_core(const BlitCopy& copy, code_reg dst, code_reg src, int unit, bool aligned) {
  code_var<0> lines, to, from, blocks;
  const int block = kUnits * unit, rest = copy.bytes % block;
  mov(lines, copy.lines);
  repeat(lines, 1, NE, [&] {
    mov(to, dst);
    mov(from, src);
    if (copy.bytes >= block) {
      mov(blocks, copy.bytes / block);
      repeat(blocks, 1, NE, [&] {
        copy_units(to, from, 0, kUnits, unit, aligned);
        add(to, to, block);
        add(from, from, block);
      });
    }
    copy_units(to, from, 0, rest / unit, unit, aligned);
    copy_units(to, from, rest / unit * unit, rest % unit, 1, true);
    add(dst, dst, copy.dst_stride);
    add(src, src, copy.src_stride);
  });
}

}  // namespace

void blit_copy(BlitCopy copy, code_reg dst, code_reg src) {
  if (copy.dst_stride == copy.bytes && copy.src_stride == copy.bytes && !copy.blend) {
    copy.bytes *= copy.lines;
    copy.lines = 1;
  }
  if (code_cpu_caps & CPU_NEON) {
    copy_neon(copy, dst, src);
    return;
  }
  // Words if they lie at multiples of 4, which only the call can tell.
  CodeInst* unaligned = nullptr;
  CodeInst* end = nullptr;
  if ((copy.dst_stride | copy.src_stride) % 4 == 0) {
    code_var<0> places;
    orr(places, dst, src);
    tst(places, 3);
    unaligned = &branch().when(NE);
    copy_core(copy, dst, src, 4, true);
    end = &branch();
    land(*unaligned);
  }
  copy_core(copy, dst, src, code_cpu_caps & CPU_ARMV6 ? 4 : 1, false);
  if (end) land(*end);
}
