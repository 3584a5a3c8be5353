#include "mobiletv/codegen/code_inst.h"

#include <string.h>

#include "mobiletv/base/pool.h"
#include "mobiletv/codegen/code_passes.h"

CodeContext* code_ctx;

CodeInst& code_insert(uint32_t word, int op0, int op1, int op2, int op3) {
  return code_insert_before(code_ctx->end(), word, op0, op1, op2, op3);
}

CodeInst& code_insert_before(CodeInst* place, uint32_t word, int op0, int op1, int op2, int op3) {
  CodeInst* inst = pool_new<CodeInst>(code_ctx);
  inst->word = word;
  const int operands[] = {op0, op1, op2, op3};
  memcpy(inst->op, operands, sizeof operands);
  code_link(inst, place);
  return *inst;
}

int code_new_value(int register_class) {
  const int number = code_ctx->next_value + register_class;
  code_ctx->next_value += 4;
  return number;
}

CodeInst& CodeInst::s() {
  word |= kSetsFlags;
  return *this;
}

CodeInst& CodeInst::when(arm::Condition condition) {
  word = (word & ~0xF000u) | condition << 12;
  return *this;
}

CodeInst& CodeInst::shifted(int kind, code_source amount) {
  shift = CODE_LSL + kind;
  op[3] = amount.value;
  if (amount.is_register) word |= code_reads(3);
  return *this;
}

CodeInst& CodeInst::unaligned() {
  word |= kUnaligned;
  return *this;
}

CodeInst& CodeInst::aligned() {
  word &= ~kUnaligned;
  return *this;
}

template <int register_class>
code_var<register_class>::code_var() : number_(register_class << 7 | code_ctx->next_var) {
  if (++code_ctx->next_var > kVariables) exit_with_msg("a kernel has too many variables");
}

template <int register_class>
code_var<register_class>::~code_var() {
  --code_ctx->next_var;
}

template class code_var<kCoreClass>;
template class code_var<kQuadClass>;

void code_distinct_pointers() { code_ctx->distinct_pointers = true; }

CodeData code_data(const void* bytes, uint32_t size, uint32_t align) {
  CodeContext& context = *code_ctx;
  const uint32_t offset = (context.literal_size + align - 1) & ~(align - 1);
  context.literals = static_cast<uint8_t*>(pool_realloc(&context, context.literals, uint64_t{offset} + size));
  memcpy(context.literals + offset, bytes, size);
  context.literal_size = offset + size;
  return {offset};
}
