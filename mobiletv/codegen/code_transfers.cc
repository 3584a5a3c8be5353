// Joins neighbouring loads and stores of neighbouring registers into one that transfers them all.

#include "mobiletv/codegen/code_passes.h"

namespace {

bool is_word(const CodeInst& inst) {
  return code_is_memory(inst) && !code_is_neon(inst) && inst.size() == 2 && !inst.is_register(2) &&
         inst.condition() == arm::ALWAYS && !(inst.word & (kUnaligned | kPostIndexed)) && inst.op[0] != inst.op[1];
}

bool is_step(const CodeInst& inst, int number, int amount) {
  return inst.id() == CODE_ADD && inst.op[0] == number && inst.op[1] == number && !inst.is_register(2) &&
         inst.op[2] == amount && inst.condition() == arm::ALWAYS && !code_sets_flags(inst);
}

// Words at ascending addresses from the base on, into or out of ascending registers.
void join_words(CodeInst& first) {
  const int base = first.op[1];
  uint32_t registers = 1u << first.op[0];
  int bytes = 4;
  CodeInst* end = first.next;
  while (is_word(*end) && end->id() == first.id() && end->op[1] == base && end->op[2] == bytes &&
         registers < 1u << end->op[0]) {
    registers |= 1u << end->op[0];
    bytes += 4;
    end = end->next;
  }
  if (bytes == 4) return;
  while (first.next != end) code_unlink(first.next);
  const bool steps = is_step(*end, base, bytes);
  if (steps) code_unlink(end);
  first.word = code_word(first.id() == CODE_LDR ? CODE_LDM : CODE_STM, 2 | kPostIndexed, steps, 1);
  first.op[0] = base;
  first.op[1] = registers;
  first.op[2] = 0;
}

bool is_whole(const CodeInst& inst) { return code_is_memory(inst) && code_is_neon(inst) && inst.size() >= 3; }

int first_half(const CodeInst& inst) { return 2 * (inst.op[0] & 127) + (inst.modifier[0] >> 3 & 1); }
int halves(const CodeInst& inst) { return inst.registers ? inst.registers : 1 << (inst.size() - 3); }

// Up to 32 bytes of NEON registers.
void join_halves(CodeInst& first) {
  for (;;) {
    CodeInst& next = *first.next;
    if (!is_whole(next)) return;
    const int count = halves(first) + halves(next);
    if (next.word != first.word || !first.writes(1) || first.is_register(2) || next.op[1] != first.op[1] ||
        first_half(next) != first_half(first) + halves(first) || count > 4) {
      return;
    }
    first.registers = count;
    first.op[2] += next.op[2];
    code_unlink(&next);
  }
}

}  // namespace

void code_join_transfers(CodeContext& context) {
  for (CodeInst* inst = context.begin(); inst != context.end(); inst = inst->next) {
    if (is_word(*inst) && inst->op[2] == 0) join_words(*inst);
    if (is_whole(*inst)) join_halves(*inst);
  }
}
