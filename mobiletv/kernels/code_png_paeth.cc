#include "mobiletv/kernels/code_png_paeth.h"

#include "mobiletv/codegen/code_emit.h"

using namespace arm;

void CodePngPaeth::do_paeth(CodeContext*, int bpp, int row_bytes) {
  code_var<0> row, count;
  if (row_bytes <= bpp) return;
  // Left, above and above left of the byte; each distance is that of the predictor, left + above - corner.
  code_var<0> left, above, corner, to_left, to_above, to_corner, byte;
  mov(count, row_bytes - bpp);
  repeat(count, 1, NE, [&] {
    ldrb(left, row, -bpp);
    ldrb(above, row, -row_bytes);
    ldrb(corner, row, -row_bytes - bpp);
    ldrb(byte, row);
    sub(to_left, above, corner);
    sub(to_above, left, corner);
    add(to_corner, to_left, to_above);
    code_abs(to_left);
    code_abs(to_above);
    code_abs(to_corner);
    cmp(to_above, to_left);
    mov(left, above).when(LT);
    mov(to_left, to_above).when(LT);
    cmp(to_corner, to_left);
    mov(left, corner).when(LT);
    add(byte, byte, left);
    strb(byte, row);
    add(row, row, 1);
  });
}

void code_build_png_paeth(PngPaethKernel& kernel, int bpp, int row_bytes) {
  kernel.code_build(CodePngPaeth::do_paeth, bpp, row_bytes);
}
