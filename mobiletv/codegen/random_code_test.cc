// Random kernels, run as compiled code and by a plain interpreter of the same list: both must leave the same memory.

#include <bit>
#include <functional>

#include "mobiletv/codegen/code_emit.h"
#include "mobiletv/codegen/kernel_testing.h"

using namespace arm;

namespace {

// Runs a generator's list as it was written. Knows the instructions that the kernels below use.
class Interpreter {
 public:
  void run(CodeContext& context, uint8_t* argument) {
    core_[0] = reinterpret_cast<uintptr_t>(argument);
    for (const CodeInst* inst = context.begin(); inst != context.end(); inst = inst->next) {
      if (!holds(inst->condition())) continue;
      if (inst->id() == CODE_B) inst = inst->target;
      step(*inst);
    }
  }

 private:
  bool holds(Condition condition) const {
    const bool results[] = {z_, c_, n_, v_, c_ && !z_, n_ == v_, !z_ && n_ == v_, true};
    return results[condition / 2] != (condition & 1);
  }

  uint32_t reg(const CodeInst& inst, int i) const { return core_[inst.op[i] & 127]; }
  uint32_t value(const CodeInst& inst, int i) const { return inst.is_register(i) ? reg(inst, i) : inst.op[i]; }

  static uint32_t shift(int id, uint32_t x, uint32_t n) {
    n &= 255;
    if (id == CODE_LSL) return n < 32 ? x << n : 0;
    if (id == CODE_LSR) return n < 32 ? x >> n : 0;
    if (id == CODE_ASR) return int32_t(x) >> std::min(n, 31u);
    return std::rotr(x, n);
  }

  // The last operand, shifted if the instruction says so.
  uint32_t last(const CodeInst& inst, int i) const {
    return inst.shift ? shift(inst.shift, value(inst, i), value(inst, 3)) : value(inst, i);
  }

  void finish(const CodeInst& inst, uint32_t result) {
    if (inst.word & kSetsFlags) {
      n_ = result >> 31;
      z_ = result == 0;
    }
    if (inst.writes(0)) core_[inst.op[0] & 127] = result;
  }

  void add(const CodeInst& inst, uint32_t a, uint32_t b, uint32_t carry) {
    const uint64_t sum = uint64_t{a} + b + carry;
    const uint32_t result = sum;
    if (inst.word & kSetsFlags) {
      c_ = sum >> 32;
      v_ = (a ^ result) & (b ^ result) & 0x80000000;
    }
    finish(inst, result);
  }

  void step(const CodeInst& inst) {
    if (inst.is_register(0) && (inst.op[0] >> 7 & 3) == kQuadClass) return step_neon(inst);
    const int32_t a = inst.is_register(1) ? reg(inst, 1) : 0, b = value(inst, 2), c = value(inst, 3);
    const uint32_t product = int64_t{a} * b;
    switch (inst.id()) {
      case CODE_MOV:
        return finish(inst, last(inst, 1));
      case CODE_MVN:
        return finish(inst, ~last(inst, 1));
      case CODE_NEG:
        return finish(inst, -uint32_t(a));
      case CODE_ADD:
        return add(inst, a, last(inst, 2), 0);
      case CODE_ADC:
        return add(inst, a, last(inst, 2), c_);
      case CODE_SUB:
        return add(inst, a, ~last(inst, 2), 1);
      case CODE_SBC:
        return add(inst, a, ~last(inst, 2), c_);
      case CODE_RSB:
        return add(inst, ~a, last(inst, 2), 1);
      case CODE_AND:
        return finish(inst, a & last(inst, 2));
      case CODE_ORR:
        return finish(inst, a | last(inst, 2));
      case CODE_EOR:
        return finish(inst, a ^ last(inst, 2));
      case CODE_BIC:
        return finish(inst, a & ~last(inst, 2));
      case CODE_TST:
        return finish(inst, reg(inst, 0) & last(inst, 1));
      case CODE_TEQ:
        return finish(inst, reg(inst, 0) ^ last(inst, 1));
      case CODE_CMP:
        return add(inst, reg(inst, 0), ~last(inst, 1), 1);
      case CODE_CMN:
        return add(inst, reg(inst, 0), last(inst, 1), 0);
      case CODE_TEST:
        return add(inst, reg(inst, 0), ~0u, 1);
      case CODE_LSL:
      case CODE_LSR:
      case CODE_ASR:
      case CODE_ROR:
        return finish(inst, shift(inst.id(), a, b));
      case CODE_MUL:
        return finish(inst, product);
      case CODE_MLA:
        return finish(inst, product + c);
      case CODE_MULH:
        return finish(inst, (int64_t{a} * b) >> 32);
      case CODE_SMULWB:
        return finish(inst, (int64_t{a} * int16_t(b)) >> 16);
      case CODE_SMULTB:
        return finish(inst, (a >> 16) * int16_t(b));
      case CODE_SMLABT:
        return finish(inst, uint32_t(int16_t(a) * (b >> 16)) + c);
      case CODE_SMUAD:
        return finish(inst, uint32_t(int16_t(a) * int16_t(b)) + (a >> 16) * (b >> 16));
      case CODE_USAT: {
        const int32_t shifted = c < 0 ? a >> -c : a << c;
        return finish(inst, std::clamp(shifted, 0, (1 << b) - 1));
      }
      case CODE_PKHBT:
        return finish(inst, (a & 0xFFFF) | (uint32_t(b) << c & 0xFFFF0000));
      case CODE_LDR:
      case CODE_STR:
        return transfer(inst);
    }
  }

  void transfer(const CodeInst& inst) {
    uint8_t* place = reinterpret_cast<uint8_t*>(reg(inst, 1) + last(inst, 2));
    const int size = 1 << inst.size();
    if (code_class(inst.op[0] & 511) == kQuadClass) {
      uint8_t* part = quad(inst, 0);
      memcpy(inst.id() == CODE_LDR ? part : place, inst.id() == CODE_LDR ? place : part, size);
    } else if (inst.id() == CODE_STR) {
      memcpy(place, &core_[inst.op[0] & 127], size);
    } else {
      uint32_t loaded = 0;
      memcpy(&loaded, place, size);
      if (inst.word & kSigned) loaded = size == 1 ? int8_t(loaded) : int16_t(loaded);
      core_[inst.op[0] & 127] = loaded;
    }
  }

  // The first byte of a quad operand, which the bits above the register number name.
  uint8_t* quad(const CodeInst& inst, int i) { return quads_[inst.op[i] & 127] + (inst.op[i] >> 9 & 15); }

  static int64_t element(const uint8_t* bytes, int size, int i, bool is_signed) {
    uint64_t value = 0;
    memcpy(&value, bytes + (i << size), 1 << size);
    const int unused = 64 - (8 << size);
    return is_signed ? int64_t(value << unused) >> unused : value;
  }

  // result[i] = f(a[i], b[i], result[i]) for elements of the given sizes (log2 of bytes).
  template <typename F>
  void elements(const CodeInst& inst, int from, int to, bool is_signed, F f) {
    const bool half = from != to || (inst.op[0] | inst.op[1] | (inst.reads(2) ? inst.op[2] : 0)) > 511;
    const int count = (half ? 8 : 16) >> std::min(from, to);
    uint8_t result[16];
    for (int i = 0; i < count; ++i) {
      const int64_t b = inst.reads(2) ? element(quad(inst, 2), from, i, is_signed) : inst.op[2];
      const int64_t value = f(element(quad(inst, 1), from, i, is_signed), b, element(quad(inst, 0), to, i, false));
      memcpy(result + (i << to), &value, 1 << to);
    }
    memcpy(quad(inst, 0), result, count << to);
  }

  void step_neon(const CodeInst& inst) {
    const int size = inst.size(), bits = 8 << size;
    switch (inst.id()) {
      case CODE_MOV:
        return elements(inst, 3, 3, false, [](int64_t a, int64_t, int64_t) { return a; });
      case CODE_VAND:
        return elements(inst, 3, 3, false, [](int64_t a, int64_t b, int64_t) { return a & b; });
      case CODE_VBIC:
        return elements(inst, 3, 3, false, [](int64_t a, int64_t b, int64_t) { return a & ~b; });
      case CODE_VEOR:
        return elements(inst, 3, 3, false, [](int64_t a, int64_t b, int64_t) { return a ^ b; });
      case CODE_VADD:
        return elements(inst, size, size, false, [](int64_t a, int64_t b, int64_t) { return a + b; });
      case CODE_VSUB:
        return elements(inst, size, size, false, [](int64_t a, int64_t b, int64_t) { return a - b; });
      case CODE_VRHADD_U:
        return elements(inst, size, size, false, [](int64_t a, int64_t b, int64_t) { return (a + b + 1) >> 1; });
      case CODE_VMAX_U:
        return elements(inst, size, size, false, [](int64_t a, int64_t b, int64_t) { return std::max(a, b); });
      case CODE_VCGT_S:
        return elements(inst, size, size, true, [](int64_t a, int64_t b, int64_t) { return a > b ? -1 : 0; });
      case CODE_VSHR_S:
        return elements(inst, size, size, true, [](int64_t a, int64_t n, int64_t) { return a >> n; });
      case CODE_VSLI:
        return elements(inst, size, size, false,
                        [](int64_t a, int64_t n, int64_t d) { return a << n | (d & ((int64_t{1} << n) - 1)); });
      case CODE_VMULL_U:
        return elements(inst, size, size + 1, false, [](uint64_t a, uint64_t b, int64_t) { return a * b; });
      case CODE_VMLAL_U:
        return elements(inst, size, size + 1, false, [](uint64_t a, uint64_t b, uint64_t d) { return d + a * b; });
      case CODE_VSHLL_S:
        return elements(inst, size, size + 1, true, [](int64_t a, int64_t n, int64_t) { return a << n; });
      case CODE_VQRSHRUN_S:
        return elements(inst, size, size - 1, true, [=](int64_t a, int64_t n, int64_t) {
          return std::clamp<int64_t>((a + (1 << n >> 1)) >> n, 0, (int64_t{1} << bits / 2) - 1);
        });
      case CODE_VMLA: {
        const int64_t factor = element(quad(inst, 2), 1, inst.op[3], false);
        return elements(inst, 1, 1, false, [=](int64_t a, int64_t, int64_t d) { return d + a * factor; });
      }
      case CODE_VTRN:
        for (int i = 0; i < 16; i += 2 << size) {
          uint8_t *a = quads_[inst.op[0] & 127] + i + (1 << size), *b = quads_[inst.op[1] & 127] + i;
          std::swap_ranges(a, a + (1 << size), b);
        }
        return;
      case CODE_VEXT: {
        uint8_t both[32];
        memcpy(both, quad(inst, 1), 16);
        memcpy(both + 16, quad(inst, 2), 16);
        memcpy(quad(inst, 0), both + inst.op[3], 16);
        return;
      }
      case CODE_VDUP:
        for (int i = 0; i < 16; ++i) quad(inst, 0)[i] = core_[inst.op[1] & 127] >> 8 * (i & ((1 << size) - 1));
        return;
      case CODE_CLEAR:
        memset(quad(inst, 0), 0, 16);
        return;
      case CODE_LDR:
      case CODE_STR:
        return transfer(inst);
    }
  }

  uint32_t core_[128] = {};
  uint8_t quads_[128][16] = {};
  bool n_ = false, z_ = false, c_ = false, v_ = false;
};

// Writes a random kernel: more values than there are registers, loops in loops, skips, loads and stores near and far.
class RandomKernel {
 public:
  static constexpr int kSize = 1 << 17, kMiddle = kSize / 2;  // the memory it works on

  explicit RandomKernel(uint32_t seed) : random_(seed) {}

  void write() {
    const bool neon = code_cpu_caps & CPU_NEON;
    for (int i = 0; i < kValues; ++i) ldr(v_[i], memory_, 4 * i);
    for (int i = 0; i < kQuads && neon; ++i) vld(q_[i], memory_, 256 + 16 * i);
    body(0);
    for (int i = 0; i < kValues; ++i) str(v_[i], memory_, 4 * i);
    for (int i = 0; i < kQuads && neon; ++i) vst(q_[i], memory_, 256 + 16 * i);
  }

 private:
  static constexpr int kValues = 20, kQuads = 18;
  enum Flags { NONE, SIGN_AND_ZERO, ALL };  // what conditions can rely on

  int below(int n) { return (random_() >> 8) % n; }
  bool one_in(int n) { return below(n) == 0; }
  code_reg v() { return v_[below(kValues)]; }
  code_quad q() { return q_[below(kQuads)]; }

  int constant() {
    const int constants[] = {0, 1, -1, below(256), -below(256), below(256) << below(24), int(random_() * 3), 0x10004};
    return constants[below(8)];
  }
  code_source source() { return one_in(3) ? code_source(constant()) : code_source(v()); }

  void body(int depth) {
    add(p_, memory_, kMiddle + 4 * below(64));  // loops must not carry it out of the memory
    for (int i = below(30) + 5; i > 0; --i) {
      if (one_in(12) && depth < 3) {
        loop(depth);
      } else if (one_in(12) && flags_) {
        skip(depth);
      } else if (one_in(3) && code_cpu_caps & CPU_NEON) {
        calculate_neon();
      } else if (one_in(3)) {
        access();
      } else if (one_in(5)) {
        share();
      } else {
        calculate();
      }
    }
  }

  void loop(int depth) {
    code_var<0> count;
    mov(count, below(4) + 1);
    flags_ = NONE;
    if (one_in(2)) {
      repeat(count, 1, NE, [&] { body(depth + 1); });
    } else {  // entered at its end
      CodeInst& enter = branch();
      CodeInst& top = label();
      body(depth + 1);
      land(enter);
      sub(count, count, 1).s();
      branch(top).when(PL);
    }
    flags_ = ALL;
  }

  Condition condition() {
    const int c = below(flags_ == ALL ? 14 : 4);
    return Condition(flags_ == ALL || c < 2 ? c : c + 2);
  }

  void skip(int depth) {
    CodeInst& skipped = branch().when(condition());
    const Flags before = flags_;
    if (one_in(2) || depth > 2) {
      for (int i = below(3); i >= 0; --i) calculate();
    } else {
      body(depth + 1);
    }
    land(skipped);
    flags_ = std::min(flags_, before);
  }

  // An instruction on core registers, perhaps shifted, conditional or setting the flags.
  void calculate() {
    static constexpr CodeInst& (*kThree[])(code_reg, code_reg, code_source) = {add, sub, rsb, and_, orr,
                                                                               eor, bic, adc, sbc};
    static constexpr CodeInst& (*kCompare[])(code_reg, code_source) = {cmp, cmn, tst, teq};
    static constexpr CodeInst& (*kShift[])(code_reg, code_reg, code_source) = {lsl, lsr, asr, ror};
    const int kind = below(10);
    if (kind < 5) {
      const int op = below(flags_ == ALL ? 9 : 7);
      const code_source s = source();
      CodeInst& inst = kThree[op](v(), v(), s);
      if (s.is_register && one_in(3)) shift(inst);
      finish(inst, op < 3 || op > 6 ? ALL : SIGN_AND_ZERO);
    } else if (kind == 5) {
      const int op = below(4);
      kCompare[op](v(), source());
      flags_ = op < 2 ? ALL : SIGN_AND_ZERO;
    } else if (kind == 6) {
      finish(kShift[below(4)](v(), v(), one_in(3) ? code_source(v()) : code_source(below(34))), SIGN_AND_ZERO);
    } else if (kind == 7) {
      finish(one_in(2) ? mul(v(), v(), source()) : mla(v(), v(), v(), v()), SIGN_AND_ZERO);
    } else if (kind == 8) {
      finish(one_in(3) ? mvn(v(), source()) : one_in(2) ? neg(v(), v()) : mov(v(), source()), SIGN_AND_ZERO);
    } else if (one_in(2)) {
      test(v());
      flags_ = ALL;
    } else {
      calculate_special();
    }
  }

  void shift(CodeInst& inst) {
    const int n = below(31) + 1;
    switch (below(5)) {
      case 0:
        inst.lsl(n);
        break;
      case 1:
        inst.lsr(n);
        break;
      case 2:
        inst.asr(n);
        break;
      case 3:
        inst.ror(n);
        break;
      case 4:
        inst.lsr(v());
        break;
    }
  }

  void finish(CodeInst& inst, Flags flags) {
    if (flags_ && one_in(4)) {
      inst.when(condition());
    } else if (one_in(4)) {
      inst.s();
      flags_ = flags;
    }
  }

  void calculate_special() {
    if (one_in(2)) {
      mulh(v(), v(), v());
    } else if (code_cpu_caps & CPU_ARMV6) {
      switch (below(3)) {
        case 0:
          usat(v(), 8, v(), below(40) - 31);
          break;
        case 1:
          smuad(v(), v(), v());
          break;
        case 2:
          pkhbt(v(), v(), v(), below(31));
          break;
      }
    } else if (code_cpu_caps & CPU_ARMV5TE) {
      switch (below(3)) {
        case 0:
          smulwb(v(), v(), v());
          break;
        case 1:
          smultb(v(), v(), v());
          break;
        case 2:
          smlabt(v(), v(), v(), v());
          break;
      }
    }
  }

  int offset() { return 4 * (one_in(6) ? below(2600) - 1300 : below(16)); }

  void access() {
    const int at = offset();
    switch (below(9)) {
      case 0:
        ldr(v(), p_, at);
        break;
      case 1:
        str(v(), p_, at);
        break;
      case 2:
        ldrb(v(), p_, at + 1);
        break;
      case 3:
        strb(v(), p_, at + 3);
        break;
      case 4:
        ldrsh(v(), p_, at + 2);
        break;
      case 5:
        strh(v(), p_, at);
        break;
      case 6:
        add(p_, p_, 4 * below(16) - 16);
        break;
      case 7:
        for (int i = 0; i < 4; ++i) one_in(2) ? ldr(v_[i + 3], p_, 4 * i) : ldr(v_[i + 3], p_, at + 4 * i);
        break;
      case 8:
        for (int i = 0; i < 4; ++i) str(v_[i + 3], p_), add(p_, p_, 4);
        break;
    }
  }

  // What registers have in common: an index, a base that is itself loaded or stored.
  void share() {
    const code_reg x = v(), y = v();
    switch (below(4)) {
      case 0:
        and_(x, y, 0x3C);
        one_in(2) ? ldr(v(), p_, x) : ldrsb(v(), p_, x);
        break;
      case 1:
        and_(x, y, 0x3C);
        str(y, p_, x).lsl(1);
        add(p_, p_, x);
        break;
      case 2:
        mov(x, p_);
        ldr(x, x, offset());
        break;
      case 3:
        mov(x, p_);
        str(x, x, offset());
        mov(y, x);
        break;
    }
  }

  void calculate_neon() {
    const code_quad a = q(), b = q(), d = q();
    const auto size = NeonInteger(below(3));
    switch (below(20)) {
      case 0:
        vadd(size, d, a, b);
        break;
      case 1:
        vsub(size, d.low(), a.high(), b.low());
        break;
      case 2:
        veor(d, a, b);
        break;
      case 3:
        vbic(d.high(), a.high(), b.high());
        break;
      case 4:
        vrhadd(NeonUnsigned(size), d, a, b);
        break;
      case 5:
        vmax(NeonUnsigned(size), d, a, b);
        break;
      case 6:
        vcgt(NeonSigned(size), d, a, b);
        break;
      case 7:
        vshr(NeonSigned(size), d, a, below(8) + 1);
        break;
      case 8:
        vsli(size, d, a, below(8));
        break;
      case 9:
        vmull(NeonUnsigned(size), d, a, b.high());
        break;
      case 10:
        vmlal(NeonUnsigned(size), d, a, b);
        break;
      case 11:
        vshll(NeonSigned(size), d, a.high(), below(7) + 1);
        break;
      case 12:
        vqrshrun(NeonSigned(below(2) + 1), d.high(), a, below(8) + 1);
        break;
      case 13:
        vmla16(d, a, b, below(8));
        break;
      case 14:
        if (a.number != b.number) vtrn(size, a, b);
        break;
      case 15:
        vext(d, a, b, below(16));
        break;
      case 16:
        one_in(2) ? vdup(size, d, v()) : vzero(d);
        break;
      case 17:
        vmov(d, a);
        break;
      case 18:
        for (int i = 0; i < 4; ++i) vld(q_[i + 4], p_, 16 * i);
        for (int i = 0; i < 4; ++i) vst(q_[i + 2], p_, 16 * i + 64);
        break;
      case 19:
        vld32(d.lane32(below(4)), p_, offset());
        vst64(a.high(), p_);
        vst16(a.lane16(below(8)), p_, 6);
        if (one_in(2)) add(p_, p_, 8);
        break;
    }
  }

  std::minstd_rand random_;
  Flags flags_ = NONE;
  code_var<0> memory_, p_;
  code_var<0> v_[kValues];
  code_m128 q_[kQuads];
};

// Instructions up to the return.
int length(const CodeCompiler& kernel) {
  constexpr uint32_t kReturn = 0xE1A0F00E, kPopPc = 0xE8BD8000;
  auto* word = static_cast<const uint32_t*>(kernel.entry);
  int count = 1;
  for (; *word != kReturn && (*word & 0xFFFF8000) != kPopPc; ++word) ++count;
  return count;
}

TEST(CodeCompiler, RandomKernelsDoWhatTheirListsSay) {
  const TestBlock before(RandomKernel::kSize);
  TestBlock block(before), interpreted(before);
  int lengths[2] = {};  // for processors with NEON: without and with the optimising passes
  on_each_processor([&] {
    for (uint32_t seed = 1; seed <= 60 && !testing::Test::HasFailure(); ++seed) {
      SCOPED_TRACE(testing::Message() << "seed " << seed);
      const auto generate = [](CodeContext* context, uint32_t seed, uint8_t* memory) {
        RandomKernel(seed).write();
        Interpreter().run(*context, memory);
      };
      Kernel<void(uint8_t*)> kernel;
      memcpy(block.data(), before.data(), block.size());
      kernel.code_build(+generate, seed, block.data());
      memcpy(interpreted.data(), block.data(), block.size());
      memcpy(block.data(), before.data(), block.size());
      run_checked(kernel, block.data());
      EXPECT_TRUE(block.same_as(interpreted));
      if (code_cpu_caps & CPU_NEON) lengths[CodeCompiler::optimise] += length(kernel);
    }
  });
  EXPECT_LE(lengths[1], lengths[0] * 9 / 10);
}

}  // namespace
