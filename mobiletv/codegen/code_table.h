#pragma once

#include <stdint.h>

// The instructions that the code generator knows: what a row of inst_info_map stands for.
// clang-format off
enum CodeId : uint8_t {
  CODE_MOV = 0, CODE_MVN, CODE_ADD, CODE_ADC, CODE_SUB, CODE_SBC, CODE_RSB, CODE_RSC,
  CODE_AND, CODE_ORR, CODE_EOR, CODE_BIC, CODE_TST, CODE_TEQ, CODE_CMP, CODE_CMN,
  CODE_MUL, CODE_MLA, CODE_MULH, CODE_SMLAL,
  CODE_SMULWB, CODE_SMULWT, CODE_SMULBB, CODE_SMULBT, CODE_SMULTB, CODE_SMULTT,
  CODE_SMLAWB, CODE_SMLAWT, CODE_SMLABB, CODE_SMLABT, CODE_SMLATB, CODE_SMLATT,
  CODE_SMUAD, CODE_SMUSD, CODE_SMUADX, CODE_SMUSDX, CODE_SMLAD, CODE_SMLSD, CODE_SMLADX, CODE_SMLSDX,
  CODE_SMMUL, CODE_SMMLA, CODE_SMMLS,
  CODE_UADD, CODE_UHADD, CODE_UQADD, CODE_SADD, CODE_SHADD, CODE_SQADD,
  CODE_USUB, CODE_UHSUB, CODE_UQSUB, CODE_SSUB, CODE_SHSUB, CODE_SQSUB,
  CODE_UADDSUB, CODE_UHADDSUB, CODE_UQADDSUB, CODE_SADDSUB, CODE_SHADDSUB, CODE_SQADDSUB,
  CODE_USUBADD, CODE_UHSUBADD, CODE_UQSUBADD, CODE_SSUBADD, CODE_SHSUBADD, CODE_SQSUBADD,
  CODE_PKHBT, CODE_PKHTB, CODE_UXT, CODE_SXT, CODE_UXTA, CODE_SXTA, CODE_REV,
  CODE_USAT, CODE_SSAT, CODE_USAT16, CODE_SSAT16,
  CODE_B, CODE_BL, CODE_LDR, CODE_STR, CODE_LDM, CODE_STM,

  CODE_VADD = 86, CODE_VQADD_U, CODE_VQADD_S, CODE_VSUB, CODE_VQSUB_U, CODE_VQSUB_S, CODE_VHADD_U, CODE_VRHADD_U,
  CODE_VSHL = 94, CODE_VSHR_U, CODE_VRSHR_U, CODE_VSHR_S, CODE_VRSHR_S,
  CODE_VABD_U = 102, CODE_VCEQ = 104, CODE_VCGT_S, CODE_VCGT_U, CODE_VCGE_S, CODE_VCGE_U,
  CODE_VEXT = 112, CODE_VAND, CODE_VBIC, CODE_VORR = 116, CODE_VEOR, CODE_VMAX_U = 125, CODE_VMIN_U = 127,
  CODE_VADDL_U = 132, CODE_VSUBL_U, CODE_VSHLL_U, CODE_VSHLL_S, CODE_VSLI,
  CODE_VQRSHRN_U, CODE_VQRSHRN_S, CODE_VQRSHRUN_S, CODE_VTRN, CODE_VSWP, CODE_VDUP,
  CODE_VMUL, CODE_VMLA, CODE_VMLS, CODE_VMULL_U, CODE_VMLAL_U, CODE_VQRDMULH,
  CODE_VMUL_I, CODE_VMLA_I, CODE_VQMOVUN_S = 152, CODE_VQSHL_S,

  // Pseudo-instructions, which the passes turn into real ones.
  CODE_BARRIER = 131, CODE_NEG = 151, CODE_LSL = 156, CODE_LSR, CODE_ASR, CODE_ROR,
  CODE_PRELOAD = 168, CODE_ARGUMENT, CODE_TEST, CODE_CLEAR, CODE_ONES, CODE_LITERAL, CODE_LABEL, CODE_PROLOGUE,
  CODE_ADDRESS, CODE_EPILOGUE,

  // The stack: whole D registers saved and restored, and halves of a quad register moved to and from the frame.
  CODE_VPUSH = 180, CODE_VPOP, CODE_VLDR, CODE_VSTR,
};
// clang-format on

struct CodeInst;

// How an instruction is encoded.
struct CodeInfo {
  int id;
  const char* name;
  uint32_t base;    // the machine word with all operand fields zero; the condition of core rows is added
  uint32_t layout;  // a byte for each operand, the first on top: bit position and mode, or 0xFF
  uint32_t flags;
};
constexpr uint32_t kInfoNeon = 0x200;
constexpr uint32_t kInfoScalar = 0x40;   // operand 2 is one 16-bit element of q0 to q3
constexpr uint32_t kInfoSized = 0x1000;  // the element size stands in for operand 3
extern const CodeInfo inst_info_map[];   // ends with id -1

// The row of the instruction, the NEON form if its first operands are quad registers; the last row if there is none.
const CodeInfo& inst_info_find(const CodeInst& inst);

// Whether the instruction can set the flags as a following comparison with zero would.
bool is_setable(const CodeInst& inst);
