#include <stdlib.h>

#include <bit>

#include "mobiletv/base/pool.h"
#include "mobiletv/codegen/code_passes.h"

namespace {

constexpr uint32_t kSetFlags = 1 << 20, kWriteBack = 1 << 21, kUp = 1 << 23, kBefore = 1 << 24;

[[noreturn]] void refuse(const CodeInst& inst) {
  exit_with_msg(
      (std::string("a kernel has an instruction without machine code: ") + inst_info_find(inst).name).c_str());
}

bool is_upper_half(const CodeInst& inst, int i) { return inst.modifier[i] & 8; }

// The shift of a register operand, by a constant or by the register in operand 3.
uint32_t shift_bits(const CodeInst& inst) {
  if (!inst.shift) return 0;
  return (inst.shift - CODE_LSL) << 5 | (inst.is_register(3) ? 1 << 4 : (inst.op[3] & 31) << 7);
}

uint32_t constant_bits(const CodeInst& inst, uint32_t constant) {
  const int rotation = code_rotation(constant);
  if (rotation < 0) refuse(inst);
  return 1 << 25 | rotation / 2 << 8 | std::rotl(constant, rotation);
}

// Puts an operand into its field. D registers of 16 and more have their highest bit elsewhere.
uint32_t field(uint32_t layout, uint32_t value, bool is_register, bool neon) {
  const int position = layout & 31;
  uint32_t high = 0;
  if (neon && is_register && value > 15) {
    value -= 16;
    high = 1 << (position == 12 ? 22 : position == 16 ? 7 : 5);
  }
  switch (layout >> 5) {
    case 0:
      return is_register ? high | value << position : 0;
    case 1:
      return value << position;
    case 2:
      return -(value << position);
    default:
      return 1 << (position + value);
  }
}

// Core loads and stores.
uint32_t memory_bits(const CodeInst& inst) {
  const bool by_register = inst.is_register(2);
  const bool down = (inst.word & kSubtract ? 1 : 0) ^ (!by_register && inst.op[2] < 0);
  const uint32_t offset = by_register ? 0 : abs(inst.op[2]);
  uint32_t bits = (down ? 0 : kUp) | (inst.word & kPostIndexed ? 0 : kBefore);
  const bool is_signed = inst.id() == CODE_LDR && inst.word & kSigned;
  if (inst.size() == 1 || is_signed) {
    if (offset > 255 || inst.shift) refuse(inst);
    bits |= 0x90 | (inst.size() == 1 ? 1 << 5 : 0) | (is_signed ? 1 << 6 : 0);
    return bits | (by_register ? 0 : 1 << 22 | (offset & 15) | offset >> 4 << 8);
  }
  if (offset > 4095 || inst.is_register(3)) refuse(inst);
  return bits | 1 << 26 | (inst.size() == 0 ? 1 << 22 : 0) | (by_register ? 1 << 25 : 0) | offset | shift_bits(inst);
}

uint32_t neon_memory_bits(const CodeInst& inst) {
  static constexpr uint32_t index_mask[] = {0x7, 0xA, 0x6, 0x2};  // for one to four D registers
  const int size = inst.size();
  const bool aligned = !(inst.word & kUnaligned);
  uint32_t bits = inst.is_register(2) ? 0 : inst.writes(1) ? 13 : 15;
  if (size < 3) {
    bits |= 1 << 23 | size << 10 | (inst.modifier[0] & 7) << 5 | (aligned ? (1 << size) - 1 : 0) << 4;
  } else {
    const int registers = inst.registers ? inst.registers : 1 << (size - 3);
    bits |= index_mask[registers - 1] << 8 | (aligned ? 3 << 6 | 1 << 4 : 0);
  }
  return bits;
}

// Most NEON instructions work on 8 bytes as well, which a bit says. Long and narrow ones have no such bit.
uint32_t half_bit(const CodeInst& inst, const CodeInfo& info) {
  if (info.flags & kInfoScalar) return 1 << 24;
  switch (inst.id()) {
    case CODE_VDUP:
      return 1 << 21;
    case CODE_VADDL_U:
    case CODE_VSUBL_U:
    case CODE_VMULL_U:
    case CODE_VMLAL_U:
    case CODE_VSHLL_U:
    case CODE_VSHLL_S:
    case CODE_VQRSHRN_U:
    case CODE_VQRSHRN_S:
    case CODE_VQRSHRUN_S:
    case CODE_VQMOVUN_S:
    case CODE_LDR:
    case CODE_STR:
      return 0;
    default:
      return 1 << 6;
  }
}

uint32_t compile_neon(const CodeInst& inst, const CodeInfo& info) {
  if (inst.condition() != arm::ALWAYS || code_sets_flags(inst)) refuse(inst);
  uint32_t word = info.base;
  bool half = false;
  for (int i = 0; i < 4; ++i) {
    const uint32_t layout = info.layout >> (24 - 8 * i) & 0xFF;
    const bool is_register = inst.is_register(i), neon = is_register && code_class(inst.op[i]) == kQuadClass;
    uint32_t value = inst.op[i];
    if (i == 3 && info.flags & kInfoSized) value = inst.size();
    if (neon) value = 2 * (value & 127) + is_upper_half(inst, i);
    if (i == 2 && info.flags & kInfoScalar) {
      value += inst.op[3] >> 2;
      word += value | (inst.op[3] & 1) << 3 | (inst.op[3] & 2) << 4;
      continue;
    }
    half |= neon && inst.modifier[i];
    if (layout != 0xFF) word += field(layout, value, is_register, neon);
  }
  const uint32_t whole = half_bit(inst, info);
  word = half ? word & ~whole : word | whole;
  if (inst.id() == CODE_VDUP) word |= inst.size() == 0 ? 1 << 22 : inst.size() == 1 ? 1 << 5 : 0;
  if (code_is_memory(inst)) word |= neon_memory_bits(inst);
  return word;
}

uint32_t stack_bits(const CodeInst& inst) {
  if (inst.id() == CODE_VPUSH || inst.id() == CODE_VPOP) {
    return (inst.id() == CODE_VPUSH ? 0xED2D0B00 : 0xECBD0B00) | inst.op[0] << 12 | 2 * inst.op[1];
  }
  const uint32_t d = 2 * (inst.op[0] & 127) + is_upper_half(inst, 0);
  return (inst.id() == CODE_VLDR ? 0xED900B00 : 0xED800B00) | (d & 15) << 12 | d >> 4 << 22 | inst.op[1] << 16 |
         inst.op[2] / 4;
}

// Data processing: result, first source and last source where the table has them.
uint32_t compute_bits(const CodeInst& inst) {
  const int last = code_last_source(inst);
  uint32_t bits = last == 2 ? inst.op[1] << 16 : 0;
  bits |= inst.writes(0) ? inst.op[0] << 12 : inst.op[0] << 16;
  if (!inst.is_register(last)) return bits | constant_bits(inst, inst.op[last]);
  return bits | inst.op[last] | shift_bits(inst) | (inst.is_register(3) ? inst.op[3] << 8 : 0);
}

// What operands and sizes mean beyond the fields of the table.
uint32_t extra_bits(const CodeInst& inst) {
  const int a = inst.op[2], b = inst.op[3];
  switch (inst.id()) {
    case CODE_PKHBT:
    case CODE_PKHTB:
      return (b & 31) << 7;
    case CODE_UXT:
    case CODE_SXT:
    case CODE_UXTA:
    case CODE_SXTA:
      return (inst.size() == 1 ? 3 << 20 : inst.size() ? 2 << 20 : 0) | (inst.id() <= CODE_SXT ? a : b) << 7;
    case CODE_USAT16:
      return a << 16;
    case CODE_SSAT16:
      return (a - 1) << 16;
    case CODE_USAT:
    case CODE_SSAT:
      return (inst.id() == CODE_USAT ? a : a - 1) << 16 | (abs(b) & 31) << 7 | (b < 0 ? 1 << 6 : 0);
    case CODE_B:
      return (inst.target->position - inst.position - 8) >> 2 & 0xFFFFFF;
    case CODE_LDR:
    case CODE_STR:
      return memory_bits(inst);
    case CODE_LDM:
    case CODE_STM:
      return inst.op[1] | (inst.writes(0) ? kWriteBack : 0) | (inst.word & kSubtract ? 0 : kUp) |
             (inst.word & kPostIndexed ? 0 : kBefore);
    default:
      return 0;
  }
}

uint32_t compile_core(const CodeInst& inst, const CodeInfo& info) {
  uint32_t word = info.base + (inst.condition() << 28);
  if (code_sets_flags(inst)) {
    if (!is_setable(inst) && inst.id() > CODE_CMN) refuse(inst);
    word |= kSetFlags;
  }
  if (inst.id() <= CODE_CMN) return word | compute_bits(inst);
  for (int i = 0; i < 4; ++i) {
    const uint32_t layout = info.layout >> (24 - 8 * i) & 0xFF;
    const uint32_t value = i == 3 && info.flags & kInfoSized ? inst.size() : inst.op[i];
    if (layout != 0xFF) word += field(layout, value, inst.is_register(i), false);
  }
  return word | extra_bits(inst);
}

}  // namespace

uint32_t inst_compile(const CodeInst& inst) {
  if (inst.id() >= CODE_VPUSH && inst.id() <= CODE_VSTR) return stack_bits(inst);
  const CodeInfo& info = inst_info_find(inst);
  if (info.id < 0) refuse(inst);
  return info.flags & kInfoNeon ? compile_neon(inst, info) : compile_core(inst, info);
}
