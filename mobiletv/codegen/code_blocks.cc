#include "mobiletv/codegen/code_passes.h"

namespace {

bool ends_block(const CodeInst& inst) { return inst.id() == CODE_B || inst.id() == CODE_EPILOGUE; }

PoolVector<CodeBlock> split(CodeContext& context) {
  PoolVector<CodeBlock> blocks;
  for (CodeInst* inst = context.begin(); inst != context.end(); inst = inst->next) {
    if (blocks.empty() || inst->id() == CODE_LABEL || ends_block(*inst->prev)) blocks.push_back({.first = inst});
    blocks.back().last = inst;
    if (inst->id() == CODE_LABEL) inst->position = blocks.size() - 1;
    for (int i = 0; i < 4; ++i) {
      if (inst->writes(i) && inst->op[i] < kNumbers) blocks.back().written.set(inst->op[i]);
    }
  }
  for (CodeBlock& block : blocks) {
    if (block.last->id() == CODE_B) block.jump = block.last->target->position;
    block.falls = !ends_block(*block.last) || (block.last->id() == CODE_B && block.last->condition() != arm::ALWAYS);
  }
  return blocks;
}

// What is live before the instruction, given what is live after it.
void step_back(const CodeInst& inst, std::bitset<kNumbers>& live) {
  for (int i = 0; i < 4; ++i) {
    if (inst.writes(i) && inst.op[i] < kNumbers) live.reset(inst.op[i]);
  }
  if (code_sets_flags(inst) && inst.condition() == arm::ALWAYS) live.reset(kFlags);
  for (int i = 0; i < 4; ++i) {
    if (inst.reads(i) && inst.op[i] < kNumbers) live.set(inst.op[i]);
  }
  if (code_reads_flags(inst)) live.set(kFlags);
}

}  // namespace

PoolVector<CodeBlock> calculate_busy(CodeContext& context) {
  PoolVector<CodeBlock> blocks = split(context);
  for (bool changed = true; changed;) {
    changed = false;
    for (size_t i = blocks.size(); i-- > 0;) {
      CodeBlock& block = blocks[i];
      if (block.falls) block.live_out |= blocks[i + 1].live_in;
      if (block.jump >= 0) block.live_out |= blocks[block.jump].live_in;
      std::bitset<kNumbers> live = block.live_out;
      for (CodeInst* inst = block.last; inst != block.first->prev; inst = inst->prev) step_back(*inst, live);
      changed |= live != block.live_in;
      block.live_in = live;
    }
  }
  return blocks;
}
