// The last step before encoding: one record for each machine word.

#include <utility>

#include "mobiletv/codegen/code_passes.h"

namespace {

constexpr int kProgramCounter = 15;
constexpr int kPcAhead = 8;  // the program counter reads as the place of the instruction plus this
constexpr int kLoadReach = 4095;

// Another instruction under the same condition.
void become(CodeInst& inst, uint32_t word) {
  const arm::Condition condition = inst.condition();
  inst.word = word;
  inst.when(condition);
}

void become_addition(CodeInst& inst, int base, int amount) {
  become(inst, code_word(CODE_ADD, 2, 1, 2));
  inst.op[1] = base;
  inst.op[2] = amount;
}

// A constant from its place in front of the code; from far away in two steps.
void fix_literal(CodeInst& inst, int distance) {
  CodeInst* load = &inst;
  int base = kProgramCounter;
  if (distance < -kLoadReach) {
    const int near = -(-distance & kLoadReach);
    load = &code_insert_before(inst.next, inst.word, inst.op[0]);
    become_addition(inst, base, distance - near);
    base = inst.op[0];
    distance = near;
  }
  become(*load, code_word(CODE_LDR, 2, 1, 2));
  load->op[1] = base;
  load->op[2] = distance;
}

// Instructions that take a constant have a partner that does the same with the negated or inverted one.
void choose_constant(CodeInst& inst, int operand) {
  static constexpr struct {
    CodeId id, partner;
    bool inverted;
  } kPartners[] = {{CODE_MOV, CODE_MVN, true},  {CODE_MVN, CODE_MOV, true},  {CODE_AND, CODE_BIC, true},
                   {CODE_BIC, CODE_AND, true},  {CODE_ADD, CODE_SUB, false}, {CODE_SUB, CODE_ADD, false},
                   {CODE_CMP, CODE_CMN, false}, {CODE_CMN, CODE_CMP, false}};
  int32_t& constant = inst.op[operand];
  if (code_rotation(constant) >= 0) return;
  for (const auto& [id, partner, inverted] : kPartners) {
    const uint32_t other = inverted ? ~constant : -constant;
    if (inst.id() != id || code_rotation(other) < 0) continue;
    inst.set_id(partner);
    constant = other;
    return;
  }
  if (inst.id() != CODE_ADD) return;
  // In steps of what one instruction can hold.
  const uint32_t up = constant, down = -up;
  const uint32_t rest = up - code_chunk(up);
  const bool subtract = code_rotation(rest) < 0 && code_rotation(down - code_chunk(down)) >= 0;
  constant = subtract ? -code_chunk(down) : code_chunk(up);
  CodeInst& second = code_insert_before(inst.next, inst.word);
  become_addition(second, inst.op[0], up - constant);
  second.op[0] = inst.op[0];
  choose_constant(inst, operand);
}

void fix(CodeInst& inst, int code_start) {
  const unsigned id = inst.id();
  switch (id) {
    case CODE_LITERAL:
      fix_literal(inst, inst.op[1] - code_start - inst.position - kPcAhead);
      break;
    case CODE_ADDRESS:
      become_addition(inst, kProgramCounter, inst.op[1] - code_start - inst.position - kPcAhead);
      break;
    case CODE_TEST:
      become(inst, code_word(CODE_CMP, 2 | kSetsFlags, 0, 1));
      inst.op[1] = 0;
      break;
    case CODE_CLEAR:
    case CODE_ONES:
      inst.word = id == CODE_CLEAR ? code_word(CODE_VEOR, 3, 1, 6) : code_word(CODE_VCEQ, 0, 1, 6);
      inst.op[1] = inst.op[2] = inst.op[0];
      inst.modifier[1] = inst.modifier[2] = inst.modifier[0];
      break;
    case CODE_MOV:
      if (!code_is_neon(inst)) break;
      inst.word = code_word(CODE_VORR, 3, 1, 6);
      inst.op[2] = inst.op[1];
      inst.modifier[2] = inst.modifier[1];
      return;
    case CODE_LSL:
    case CODE_LSR:
    case CODE_ASR:
    case CODE_ROR:
      inst.set_id(CODE_MOV);
      inst.shift = id;
      inst.op[3] = inst.op[2];
      if (inst.is_register(2)) inst.word ^= code_reads(2) | code_reads(3);
      break;
    case CODE_PRELOAD:  // a load of a byte into nowhere
      inst.word = (inst.word & code_reads(1)) << 1 | (code_word(CODE_LDR, 0, 1, 2) | 0xF000);
      inst.op[2] = inst.op[1];
      inst.op[1] = inst.op[0];
      inst.op[0] = kProgramCounter;
      break;
    case CODE_MUL:  // before ARMv6 the result must differ from the first factor
    case CODE_MLA:
      if (inst.op[0] == inst.op[1]) std::swap(inst.op[1], inst.op[2]);
      break;
    case CODE_MULH:
      if (inst.op[1] == inst.op[2]) std::swap(inst.op[2], inst.op[3]);
      break;
  }
  const int constant = code_last_source(inst);
  if (constant && !inst.is_register(constant)) choose_constant(inst, constant);
}

}  // namespace

void code_fix_arm(CodeContext& context) {
  int position = 0;
  for (CodeInst* inst = context.begin(); inst != context.end(); inst = inst->next) {
    inst->position = position;
    if (inst->id() == CODE_LABEL || inst->id() == CODE_BARRIER) {
      code_unlink(inst);
      continue;
    }
    fix(*inst, context.code_start());
    position += 4;
  }
}
