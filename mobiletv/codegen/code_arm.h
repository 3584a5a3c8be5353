#pragma once

#include "mobiletv/codegen/code_inst.h"
#include "mobiletv/codegen/code_table.h"

// The instructions, named and ordered as in ARM assembler: result first. Each call appends one to the kernel under
// construction. Generators say `using namespace arm`.
//
//   sub(h, h, 2).s();            subs h, h, #2
//   add(d, a, b).lsl(3);         add  d, a, b, lsl #3
//   mov(d, 0).when(LT);          movlt d, #0
//   vqadd(U8, q0, q1, q2);       vqadd.u8 q0, q1, q2
//
// Constants may have any value: what does not fit the instruction is loaded from beside the code.
namespace arm {

// Appends an instruction: its row, log2 of its element size, and whether it writes its first operand.
CodeInst& emit(unsigned id, int size, bool written, code_source a, code_source b = 0, code_source c = 0,
               code_source d = 0);

#define CODE_TWO(name, id) \
  inline CodeInst& name(code_reg d, code_source s) { return emit(id, 2, true, d, s); }
#define CODE_THREE(name, id) \
  inline CodeInst& name(code_reg d, code_reg a, code_source b) { return emit(id, 2, true, d, a, b); }
#define CODE_REGISTERS(name, id) \
  inline CodeInst& name(code_reg d, code_reg a, code_reg b) { return emit(id, 2, true, d, a, b); }
#define CODE_FOUR(name, id) \
  inline CodeInst& name(code_reg d, code_reg a, code_reg b, code_reg c) { return emit(id, 2, true, d, a, b, c); }
#define CODE_COMPARE(name, id) \
  inline CodeInst& name(code_reg a, code_source b) { return emit(id, 2 | kSetsFlags, false, a, b); }

CODE_TWO(mov, CODE_MOV)  // also a constant of 32 bits
CODE_TWO(mvn, CODE_MVN)
inline CodeInst& neg(code_reg d, code_reg s) { return emit(CODE_NEG, 2, true, d, s); }
CODE_THREE(add, CODE_ADD)
CODE_THREE(adc, CODE_ADC)
CODE_THREE(sub, CODE_SUB)
CODE_THREE(sbc, CODE_SBC)
CODE_THREE(rsb, CODE_RSB)
CODE_THREE(and_, CODE_AND)
CODE_THREE(orr, CODE_ORR)
CODE_THREE(eor, CODE_EOR)
CODE_THREE(bic, CODE_BIC)
CODE_THREE(lsl, CODE_LSL)  // by a constant of 0 to 32 or by the low byte of a register
CODE_THREE(lsr, CODE_LSR)
CODE_THREE(asr, CODE_ASR)
CODE_THREE(ror, CODE_ROR)

// Every condition can follow cmp, cmn, test and the additions and subtractions that set the flags; only EQ, NE, MI and
// PL can follow the others.
CODE_COMPARE(cmp, CODE_CMP)
CODE_COMPARE(cmn, CODE_CMN)
CODE_COMPARE(tst, CODE_TST)
CODE_COMPARE(teq, CODE_TEQ)
// Compares with zero, for free where the instruction that made x can set the flags.
inline CodeInst& test(code_reg x) { return emit(CODE_TEST, 2 | kSetsFlags, false, x); }

CODE_THREE(mul, CODE_MUL)        // a constant multiplier becomes shifts where that is shorter
CODE_FOUR(mla, CODE_MLA)         // d = a * b + c
CODE_REGISTERS(mulh, CODE_MULH)  // the upper word of the signed 64-bit product

// ARMv5TE (capability 1): halves of words, b the low one and t the top one; w is the whole word, product >> 16.
CODE_REGISTERS(smulwb, CODE_SMULWB)
CODE_REGISTERS(smulwt, CODE_SMULWT)
CODE_REGISTERS(smulbb, CODE_SMULBB)
CODE_REGISTERS(smulbt, CODE_SMULBT)
CODE_REGISTERS(smultb, CODE_SMULTB)
CODE_REGISTERS(smultt, CODE_SMULTT)
CODE_FOUR(smlawb, CODE_SMLAWB)
CODE_FOUR(smlawt, CODE_SMLAWT)
CODE_FOUR(smlabb, CODE_SMLABB)
CODE_FOUR(smlabt, CODE_SMLABT)
CODE_FOUR(smlatb, CODE_SMLATB)
CODE_FOUR(smlatt, CODE_SMLATT)

// ARMv6 media instructions (capability 2).
CODE_REGISTERS(smuad, CODE_SMUAD)    // a.low * b.low + a.high * b.high
CODE_REGISTERS(smusd, CODE_SMUSD)    // a.low * b.low - a.high * b.high
CODE_REGISTERS(smuadx, CODE_SMUADX)  // the same with the halves of b exchanged
CODE_REGISTERS(smusdx, CODE_SMUSDX)
CODE_FOUR(smlad, CODE_SMLAD)  // plus c
CODE_FOUR(smlsd, CODE_SMLSD)
CODE_FOUR(smladx, CODE_SMLADX)
CODE_FOUR(smlsdx, CODE_SMLSDX)
CODE_FOUR(smmla, CODE_SMMLA)  // upper word of (c << 32) + a * b
CODE_FOUR(smmls, CODE_SMMLS)  // upper word of (c << 32) - a * b

// On four bytes and on two halves: u unsigned, s signed; h halves, q saturates.
#define CODE_LANES(name, id)                                                                          \
  inline CodeInst& name##8(code_reg d, code_reg a, code_reg b) { return emit(id, 0, true, d, a, b); } \
  inline CodeInst& name##16(code_reg d, code_reg a, code_reg b) { return emit(id, 1, true, d, a, b); }
CODE_LANES(uadd, CODE_UADD)
CODE_LANES(uhadd, CODE_UHADD)
CODE_LANES(uqadd, CODE_UQADD)
CODE_LANES(sadd, CODE_SADD)
CODE_LANES(shadd, CODE_SHADD)
CODE_LANES(sqadd, CODE_SQADD)
CODE_LANES(usub, CODE_USUB)
CODE_LANES(uhsub, CODE_UHSUB)
CODE_LANES(uqsub, CODE_UQSUB)
CODE_LANES(ssub, CODE_SSUB)
CODE_LANES(shsub, CODE_SHSUB)
CODE_LANES(sqsub, CODE_SQSUB)

// On two halves with those of b exchanged: addsub adds in the high half and subtracts in the low one.
CODE_REGISTERS(uaddsub, CODE_UADDSUB)
CODE_REGISTERS(uhaddsub, CODE_UHADDSUB)
CODE_REGISTERS(uqaddsub, CODE_UQADDSUB)
CODE_REGISTERS(saddsub, CODE_SADDSUB)
CODE_REGISTERS(shaddsub, CODE_SHADDSUB)
CODE_REGISTERS(sqaddsub, CODE_SQADDSUB)
CODE_REGISTERS(usubadd, CODE_USUBADD)
CODE_REGISTERS(uhsubadd, CODE_UHSUBADD)
CODE_REGISTERS(uqsubadd, CODE_UQSUBADD)
CODE_REGISTERS(ssubadd, CODE_SSUBADD)
CODE_REGISTERS(shsubadd, CODE_SHSUBADD)
CODE_REGISTERS(sqsubadd, CODE_SQSUBADD)

// Low half of a and high half of b << shift; high half of a and low half of b >> shift (arithmetic).
inline CodeInst& pkhbt(code_reg d, code_reg a, code_reg b, int shift = 0) {
  return emit(CODE_PKHBT, 2, true, d, a, b, shift);
}
inline CodeInst& pkhtb(code_reg d, code_reg a, code_reg b, int shift = 0) {
  return emit(CODE_PKHTB, 2, true, d, a, b, shift);
}

// Extended bytes or halves of s rotated right by 0, 8, 16 or 24 bits; the forms with a add to it.
#define CODE_EXTEND(name, id, size) \
  inline CodeInst& name(code_reg d, code_reg s, int rotation = 0) { return emit(id, size, true, d, s, rotation); }
#define CODE_EXTEND_ADD(name, id, size)                                         \
  inline CodeInst& name(code_reg d, code_reg a, code_reg s, int rotation = 0) { \
    return emit(id, size, true, d, a, s, rotation);                             \
  }
CODE_EXTEND(uxtb16, CODE_UXT, 0)
CODE_EXTEND(uxth, CODE_UXT, 1)
CODE_EXTEND(uxtb, CODE_UXT, 2)
CODE_EXTEND(sxtb16, CODE_SXT, 0)
CODE_EXTEND(sxth, CODE_SXT, 1)
CODE_EXTEND(sxtb, CODE_SXT, 2)
CODE_EXTEND_ADD(uxtab16, CODE_UXTA, 0)
CODE_EXTEND_ADD(uxtah, CODE_UXTA, 1)
CODE_EXTEND_ADD(uxtab, CODE_UXTA, 2)
CODE_EXTEND_ADD(sxtab16, CODE_SXTA, 0)
CODE_EXTEND_ADD(sxtah, CODE_SXTA, 1)
CODE_EXTEND_ADD(sxtab, CODE_SXTA, 2)

// s << shift, or s >> -shift (arithmetic), saturated: usat to 0..2^bits - 1, ssat to signed numbers of so many bits.
inline CodeInst& usat(code_reg d, int bits, code_reg s, int shift = 0) {
  return emit(CODE_USAT, 2, true, d, s, bits, shift);
}
inline CodeInst& ssat(code_reg d, int bits, code_reg s, int shift = 0) {
  return emit(CODE_SSAT, 2, true, d, s, bits, shift);
}
inline CodeInst& usat16(code_reg d, int bits, code_reg s) { return emit(CODE_USAT16, 2, true, d, s, bits); }
inline CodeInst& ssat16(code_reg d, int bits, code_reg s) { return emit(CODE_SSAT16, 2, true, d, s, bits); }
inline CodeInst& rev(code_reg d, code_reg s) { return emit(CODE_REV, 2, true, d, s); }

// Memory at base + offset; a register offset can be shifted. Words lie at multiples of 4 unless marked `unaligned`.
#define CODE_LOAD(name, size)                                                \
  inline CodeInst& name(code_reg d, code_reg base, code_source offset = 0) { \
    return emit(CODE_LDR, size, true, d, base, offset);                      \
  }
#define CODE_STORE(name, size)                                               \
  inline CodeInst& name(code_reg s, code_reg base, code_source offset = 0) { \
    return emit(CODE_STR, size, false, s, base, offset);                     \
  }
CODE_LOAD(ldr, 2)
CODE_LOAD(ldrb, 0)
CODE_LOAD(ldrh, 1)
CODE_LOAD(ldrsb, 0 | kSigned)
CODE_LOAD(ldrsh, 1 | kSigned)
CODE_STORE(str, 2)
CODE_STORE(strb, 0)
CODE_STORE(strh, 1)
inline CodeInst& preload(code_reg base, code_source offset = 0) { return emit(CODE_PRELOAD, 2, false, base, offset); }

// The kernel's argument k, for k of 4 and above.
inline CodeInst& argument(code_reg d, int k) { return emit(CODE_ARGUMENT, 2, true, d, k); }
// The address of data that lies in front of the code.
inline CodeInst& address(code_reg d, CodeData data) { return emit(CODE_ADDRESS, 2, true, d, data.offset); }
// The address of an object that outlives the kernel.
inline CodeInst& address(code_reg d, const void* object) { return mov(d, reinterpret_cast<uintptr_t>(object)); }

// A place that branches lead to.
inline CodeInst& label() { return emit(CODE_LABEL, 2, false, 0); }
inline CodeInst& branch(CodeInst& label) {
  CodeInst& inst = emit(CODE_B, 2, false, 0);
  inst.target = &label;
  return inst;
}
// A branch forwards; `land` says where to.
inline CodeInst& branch() { return emit(CODE_B, 2, false, 0); }
inline void land(CodeInst& branch) { branch.target = &label(); }
// Nothing is moved across it.
inline CodeInst& barrier() { return emit(CODE_BARRIER, 2, false, 0); }

// Emits the body once, as a loop that is left when `counter -= step` no longer meets the condition.
template <typename Body>
void repeat(code_reg counter, int step, Condition again, Body body) {
  CodeInst& top = label();
  body();
  sub(counter, counter, step).s();
  branch(top).when(again);
}

// NEON (capability 32). The first argument gives the elements, as the suffix does in assembler: I any, U unsigned,
// S signed.
enum NeonInteger { I8, I16, I32, I64 };
enum NeonUnsigned { U8, U16, U32, U64 };
enum NeonSigned { S8, S16, S32, S64 };

// Quad registers as operands; results are written whole unless a part is named.
CodeInst& neon(unsigned id, int size, unsigned updated, code_quad d, code_quad a);
CodeInst& neon(unsigned id, int size, unsigned updated, code_quad d, code_quad a, int n);
CodeInst& neon(unsigned id, int size, unsigned updated, code_quad d, code_quad a, code_quad b, int n = 0);

#define CODE_NEON_LOGIC(name, id) \
  inline CodeInst& name(code_quad d, code_quad a, code_quad b) { return neon(id, 3, 0, d, a, b); }
#define CODE_NEON(name, type, id) \
  inline CodeInst& name(type t, code_quad d, code_quad a, code_quad b) { return neon(id, t, 0, d, a, b); }
#define CODE_NEON_SHIFT(name, type, id) \
  inline CodeInst& name(type t, code_quad d, code_quad a, int n) { return neon(id, t, 0, d, a, n); }

CODE_NEON_LOGIC(vand, CODE_VAND)
CODE_NEON_LOGIC(vorr, CODE_VORR)
CODE_NEON_LOGIC(veor, CODE_VEOR)
CODE_NEON_LOGIC(vbic, CODE_VBIC)
CODE_NEON(vadd, NeonInteger, CODE_VADD)
CODE_NEON(vsub, NeonInteger, CODE_VSUB)
CODE_NEON(vqadd, NeonUnsigned, CODE_VQADD_U)
CODE_NEON(vqadd, NeonSigned, CODE_VQADD_S)
CODE_NEON(vqsub, NeonUnsigned, CODE_VQSUB_U)
CODE_NEON(vqsub, NeonSigned, CODE_VQSUB_S)
CODE_NEON(vhadd, NeonUnsigned, CODE_VHADD_U)    // (a + b) >> 1
CODE_NEON(vrhadd, NeonUnsigned, CODE_VRHADD_U)  // (a + b + 1) >> 1
CODE_NEON(vceq, NeonInteger, CODE_VCEQ)         // compares give all ones or zero
CODE_NEON(vcgt, NeonSigned, CODE_VCGT_S)
CODE_NEON(vcgt, NeonUnsigned, CODE_VCGT_U)
CODE_NEON(vcge, NeonSigned, CODE_VCGE_S)
CODE_NEON(vcge, NeonUnsigned, CODE_VCGE_U)
CODE_NEON(vabd, NeonUnsigned, CODE_VABD_U)
CODE_NEON(vmin, NeonUnsigned, CODE_VMIN_U)
CODE_NEON(vmax, NeonUnsigned, CODE_VMAX_U)
CODE_NEON(vmul, NeonInteger, CODE_VMUL_I)
inline CodeInst& vmla(NeonInteger t, code_quad d, code_quad a, code_quad b) {  // d += a * b
  return neon(CODE_VMLA_I, t, 1, d, a, b);
}
CODE_NEON_SHIFT(vshl, NeonInteger, CODE_VSHL)
CODE_NEON_SHIFT(vqshl, NeonSigned, CODE_VQSHL_S)
CODE_NEON_SHIFT(vshr, NeonUnsigned, CODE_VSHR_U)
CODE_NEON_SHIFT(vshr, NeonSigned, CODE_VSHR_S)
CODE_NEON_SHIFT(vrshr, NeonUnsigned, CODE_VRSHR_U)
CODE_NEON_SHIFT(vrshr, NeonSigned, CODE_VRSHR_S)
// Shifts left and inserts: the n low bits of d stay.
inline CodeInst& vsli(NeonInteger t, code_quad d, code_quad a, int n) { return neon(CODE_VSLI, t, 1, d, a, n); }

// Long forms: 8 bytes of each source, 16 bytes of result. Sources are low halves unless high ones are named.
CODE_NEON(vaddl, NeonUnsigned, CODE_VADDL_U)
CODE_NEON(vsubl, NeonUnsigned, CODE_VSUBL_U)
CODE_NEON(vmull, NeonUnsigned, CODE_VMULL_U)
inline CodeInst& vmlal(NeonUnsigned t, code_quad d, code_quad a, code_quad b) {
  return neon(CODE_VMLAL_U, t, 1, d, a, b);
}
CODE_NEON_SHIFT(vshll, NeonUnsigned, CODE_VSHLL_U)  // n of 0 to the element's bits less one
CODE_NEON_SHIFT(vshll, NeonSigned, CODE_VSHLL_S)
// Narrow forms: 16 bytes of source, 8 bytes of result (the low half of d unless the high one is named), with rounding
// and saturation. The type is that of the source.
CODE_NEON_SHIFT(vqrshrn, NeonUnsigned, CODE_VQRSHRN_U)
CODE_NEON_SHIFT(vqrshrn, NeonSigned, CODE_VQRSHRN_S)
CODE_NEON_SHIFT(vqrshrun, NeonSigned, CODE_VQRSHRUN_S)  // signed to unsigned
inline CodeInst& vqmovun(NeonSigned t, code_quad d, code_quad a) { return neon(CODE_VQMOVUN_S, t, 0, d, a); }

// By one of eight 16-bit elements of a register that holds factors; vqrdmulh: (2 * a * b + 32768) >> 16, saturated.
#define CODE_NEON_SCALAR(name, updated, id)                                         \
  inline CodeInst& name(code_quad d, code_quad a, code_quad factors, int element) { \
    return neon(id, 1, updated, d, a, factors, element);                            \
  }
CODE_NEON_SCALAR(vmul16, 0, CODE_VMUL)
CODE_NEON_SCALAR(vmla16, 1, CODE_VMLA)
CODE_NEON_SCALAR(vmls16, 1, CODE_VMLS)
CODE_NEON_SCALAR(vqrdmulh16, 0, CODE_VQRDMULH)

// Exchanges the odd elements of a with the even ones of b: transposes 2 x 2 elements.
inline CodeInst& vtrn(NeonInteger t, code_quad a, code_quad b) { return neon(CODE_VTRN, t, 3, a, b); }
// Exchanges two halves.
inline CodeInst& vswp(code_quad a, code_quad b) { return neon(CODE_VSWP, 3, 3, a, b); }
// Bytes n to n + 15 of a followed by b.
inline CodeInst& vext(code_quad d, code_quad a, code_quad b, int n) { return neon(CODE_VEXT, 3, 0, d, a, b, n); }
inline CodeInst& vmov(code_quad d, code_quad a) { return neon(CODE_MOV, 3, 0, d, a); }
// Every element becomes the low bits of s.
CodeInst& vdup(NeonInteger t, code_quad d, code_reg s);
// All bits clear; all bits set.
CodeInst& vzero(code_quad d);
CodeInst& vones(code_quad d);

// Memory at base + offset, at any address: 16 bytes; 8 bytes, of the low half unless the high one is named; one
// element, the first unless another lane is named.
CodeInst& neon_memory(unsigned id, int size, code_quad q, code_reg base, int offset);
#define CODE_NEON_MEMORY(load, store, size)                            \
  inline CodeInst& load(code_quad d, code_reg base, int offset = 0) {  \
    return neon_memory(CODE_LDR, size, d, base, offset);               \
  }                                                                    \
  inline CodeInst& store(code_quad s, code_reg base, int offset = 0) { \
    return neon_memory(CODE_STR, size, s, base, offset);               \
  }
CODE_NEON_MEMORY(vld, vst, 4)
CODE_NEON_MEMORY(vld64, vst64, 3)
CODE_NEON_MEMORY(vld32, vst32, 2)
CODE_NEON_MEMORY(vld16, vst16, 1)
CODE_NEON_MEMORY(vld8, vst8, 0)

#undef CODE_TWO
#undef CODE_THREE
#undef CODE_REGISTERS
#undef CODE_FOUR
#undef CODE_COMPARE
#undef CODE_LANES
#undef CODE_EXTEND
#undef CODE_EXTEND_ADD
#undef CODE_LOAD
#undef CODE_STORE
#undef CODE_NEON_LOGIC
#undef CODE_NEON
#undef CODE_NEON_SHIFT
#undef CODE_NEON_SCALAR
#undef CODE_NEON_MEMORY

}  // namespace arm
