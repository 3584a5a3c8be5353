// Loads and stores reach only so far from their base register, those of NEON only the base itself. This pass moves base
// registers to where accesses reach, and back only when their true value is needed. Steps that follow an access become
// part of it (post-indexed addressing).

#include "mobiletv/codegen/code_passes.h"

namespace {

// How many low bits of an offset the access can hold.
int offset_bits(const CodeInst& inst) {
  if (code_is_neon(inst)) return 0;
  return inst.size() == 1 || (inst.id() == CODE_LDR && inst.word & kSigned) ? 8 : 12;
}

// Whether the access can add the amount to its base.
bool can_step(const CodeInst& inst, int amount) {
  return code_is_neon(inst) ? amount == 1 << inst.size() : code_reaches(inst, amount);
}

bool is_written_between(const CodeInst* first, const CodeInst* end, int number) {
  for (; first != end; first = first->next) {
    for (int i = 0; i < 4; ++i) {
      if (first->writes(i) && first->op[i] == number) return true;
    }
  }
  return false;
}

class Addresses {
 public:
  Addresses(const CodeContext& context, bool optimise)
      : context_(context), optimise_(optimise), pointers_(context.next_value) {}

  void run(const CodeBlock& block) {
    CodeInst* const end = block.last->next;
    for (CodeInst *inst = block.first, *next; inst != end; inst = next) {
      next = inst->next;
      step(*inst);
    }
    CodeInst* const place = block.last->id() == CODE_B ? block.last : end;
    for (int number : touched_) {
      Pointer& pointer = pointers_[number];
      if (number < kNumbers && block.live_out[number]) {
        restore(number, place);
      } else if (pointer.distance && pointer.last && code_is_neon(*pointer.last)) {
        step(number, 1 << pointer.last->size());  // like those before it, so that they can be joined
      }
      pointers_[number] = Pointer();
    }
    touched_.clear();
  }

 private:
  struct Pointer {
    int distance = 0;          // of the register from its true value
    CodeInst* last = nullptr;  // an access that can still change the register, as nothing has read it since
  };

  void step(CodeInst& inst) {
    const bool is_access = code_is_memory(inst) && !inst.is_register(2);
    if (is_access && (inst.id() == CODE_LDR || inst.op[0] != inst.op[1])) {
      access(inst);
      return;
    }
    if (is_access) store_base(inst);
    if (optimise_ && increment(inst)) return;
    for (int i = 0; i < 4; ++i) {
      if (inst.reads(i)) use(inst.op[i], &inst);
    }
    for (int i = 0; i < 4; ++i) {
      if (inst.writes(i)) pointers_[inst.op[i]] = Pointer();
    }
  }

  void access(CodeInst& inst) {
    const int value = inst.op[0], base = inst.op[1];
    if (inst.reads(0)) use(value, &inst);
    Pointer& pointer = pointers_[base];
    touched_.push_back(base);
    int offset = inst.op[2] - pointer.distance;
    if (!code_reaches(inst, offset)) {
      const int low = offset & ((1 << offset_bits(inst)) - 1);
      move(base, offset - low, &inst);
      offset = low;
    }
    inst.op[2] = offset;
    pointer.last = offset == 0 && inst.condition() == arm::ALWAYS ? &inst : nullptr;
    if (inst.writes(0)) pointers_[value] = Pointer();
    if (!optimise_) use(base, inst.next);
  }

  // A store of its own base needs the true value and another register where it cannot reach.
  void store_base(CodeInst& inst) {
    if (code_reaches(inst, inst.op[2])) return;
    const int low = inst.op[2] & ((1 << offset_bits(inst)) - 1), base = code_new_value(kCoreClass);
    use(inst.op[1], &inst);
    code_insert_before(&inst, code_word(CODE_ADD, 2, 1, 2), base, inst.op[1], inst.op[2] - low);
    inst.op[1] = base;
    inst.op[2] = low;
    pointers_.resize(context_.next_value);
  }

  // A register that is changed by an amount: the change waits, or goes into the access before it.
  bool increment(CodeInst& inst) {
    const int number = inst.op[0];
    if ((inst.id() != CODE_ADD && inst.id() != CODE_SUB) || inst.op[1] != number || code_sets_flags(inst) ||
        inst.condition() != arm::ALWAYS) {
      return false;
    }
    Pointer& pointer = pointers_[number];
    if (!inst.is_register(2)) {
      pointer.distance += inst.id() == CODE_ADD ? -inst.op[2] : inst.op[2];
      touched_.push_back(number);
      code_unlink(&inst);
      if (pointer.last && can_step(*pointer.last, -pointer.distance)) restore(number, nullptr);
      return true;
    }
    if (inst.op[2] == number) return false;
    use(inst.op[2], &inst);
    if (pointer.last && step_by_register(*pointer.last, inst)) code_unlink(&inst);
    pointer.last = nullptr;  // the distance stays as it is
    return true;
  }

  static bool step_by_register(CodeInst& access, const CodeInst& addition) {
    const int amount = addition.op[2];
    const bool shifts = !code_is_neon(access) && offset_bits(access) == 12 && !addition.is_register(3);
    if ((addition.shift && !shifts) || (code_is_neon(access) && addition.id() == CODE_SUB) ||
        is_written_between(&access, &addition, amount)) {
      return false;
    }
    access.word |= code_writes(1) | code_reads(2) | kPostIndexed | (addition.id() == CODE_SUB ? kSubtract : 0);
    access.op[2] = amount;
    access.op[3] = addition.op[3];
    access.shift = addition.shift;
    return true;
  }

  // Before something reads the register.
  void use(int number, CodeInst* place) {
    restore(number, place);
    pointers_[number].last = nullptr;
  }

  void restore(int number, CodeInst* place) {
    if (pointers_[number].distance) move(number, -pointers_[number].distance, place);
  }

  void move(int number, int amount, CodeInst* place) {
    Pointer& pointer = pointers_[number];
    pointer.distance += amount;
    if (pointer.last && can_step(*pointer.last, amount)) {
      step(number, amount);
      return;
    }
    if (pointer.last && code_is_neon(*pointer.last)) {
      amount -= 1 << pointer.last->size();
      step(number, 1 << pointer.last->size());
    }
    pointer.last = nullptr;
    code_insert_before(place, code_word(CODE_ADD, 2, 1, 2), number, number, amount);
  }

  // Lets the latest access change the register.
  void step(int number, int amount) {
    CodeInst*& last = pointers_[number].last;
    last->word |= code_writes(1) | kPostIndexed;
    last->op[2] = amount;
    last = nullptr;
  }

  const CodeContext& context_;
  const bool optimise_;
  PoolVector<Pointer> pointers_;
  PoolVector<int> touched_;  // pointers of the present block
};

}  // namespace

bool code_reaches(const CodeInst& inst, int offset) {
  const int end = 1 << offset_bits(inst);
  return offset > -end && offset < end;
}

void code_addresses(CodeContext& context, bool optimise) {
  Addresses addresses(context, optimise);
  for (const CodeBlock& block : calculate_busy(context)) addresses.run(block);
}
