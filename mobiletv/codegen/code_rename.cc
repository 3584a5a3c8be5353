#include "mobiletv/codegen/code_passes.h"

namespace {

using Numbers = std::bitset<kNumbers>;

// Registers that address memory keep their numbers when they are stepped, so that the step can become part of an
// access.
bool steps_pointer(const CodeInst& inst, const Numbers& pointers) {
  return (inst.id() == CODE_ADD || inst.id() == CODE_SUB) && inst.op[0] == inst.op[1] && pointers[inst.op[0]];
}

// Whether the instruction gives operand i a value of its own.
bool defines(const CodeInst& inst, int i, const Numbers& pointers) {
  return inst.writes(i) && !inst.reads(i) && inst.op[i] < kNumbers && !(i == 0 && steps_pointer(inst, pointers));
}

void rename_block(const CodeBlock& block, const Numbers& pointers) {
  // The last value of a register that lives on after the block keeps the number.
  Numbers last = block.live_out;
  CodeInst* const before = block.first->prev;
  for (CodeInst* inst = block.last; inst != before; inst = inst->prev) {
    inst->position = 0;
    for (int i = 0; i < 4; ++i) {
      if (!defines(*inst, i, pointers)) continue;
      inst->position |= last[inst->op[i]] << i;
      last.reset(inst->op[i]);
    }
  }
  std::array<int, kNumbers> names;
  for (int number = 0; number < kNumbers; ++number) names[number] = number;
  CodeInst* const end = block.last->next;
  for (CodeInst* inst = block.first; inst != end; inst = inst->next) {
    const CodeInst old = *inst;
    for (int i = 0; i < 4; ++i) {
      if (old.is_register(i) && old.op[i] < kNumbers && !defines(old, i, pointers)) inst->op[i] = names[old.op[i]];
    }
    for (int i = 0; i < 4; ++i) {
      if (!defines(old, i, pointers)) continue;
      const int number = old.op[i];
      names[number] = old.position >> i & 1 ? number : code_new_value(code_class(number));
      inst->op[i] = names[number];
    }
  }
}

}  // namespace

void code_rename(CodeContext& context) {
  Numbers pointers;
  for (CodeInst* inst = context.begin(); inst != context.end(); inst = inst->next) {
    if (code_is_memory(*inst) && inst->op[1] < kNumbers) pointers.set(inst->op[1]);
  }
  for (const CodeBlock& block : calculate_busy(context)) rename_block(block, pointers);
}
