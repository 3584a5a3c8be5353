#include "mobiletv/codegen/code_arm.h"

#include "mobiletv/codegen/code_passes.h"

namespace arm {

CodeInst& emit(unsigned id, int size, bool written, code_source a, code_source b, code_source c, code_source d) {
  const unsigned registers = a.is_register | b.is_register << 1 | c.is_register << 2 | d.is_register << 3;
  return code_insert(code_word(id, size, written, registers & ~unsigned{written}), a.value, b.value, c.value, d.value);
}

// A NEON instruction writes its first operand; `updated` has a bit for each operand that it both reads and writes.
CodeInst& neon(unsigned id, int size, unsigned updated, code_quad d, code_quad a) {
  return code_insert(code_word(id, size, 1 | updated, 2 | updated), d.number, a.number);
}

CodeInst& neon(unsigned id, int size, unsigned updated, code_quad d, code_quad a, int n) {
  return code_insert(code_word(id, size, 1, 2 | updated), d.number, a.number, n);
}

CodeInst& neon(unsigned id, int size, unsigned updated, code_quad d, code_quad a, code_quad b, int n) {
  return code_insert(code_word(id, size, 1, 6 | updated), d.number, a.number, b.number, n);
}

CodeInst& vdup(NeonInteger t, code_quad d, code_reg s) {
  return code_insert(code_word(CODE_VDUP, t, 1, 2), d.number, s.number);
}

CodeInst& vzero(code_quad d) { return code_insert(code_word(CODE_CLEAR, 3, 1, 0), d.number); }
CodeInst& vones(code_quad d) { return code_insert(code_word(CODE_ONES, 0, 1, 0), d.number); }

CodeInst& neon_memory(unsigned id, int size, code_quad q, code_reg base, int offset) {
  const bool load = id == CODE_LDR;
  return code_insert(code_word(id, size | kUnaligned, load, load ? 2 : 3), q.number, base.number, offset);
}

}  // namespace arm
