#pragma once

#include <stdint.h>

#include <type_traits>

#include "mobiletv/codegen/code_inst.h"

// A kernel: machine code made at run time from a generator.
//
//   CodeCompiler copy;
//   copy.code_build(CodeCopy::do_copy, 16, stride);
//   copy.run(destination, source, rows);
//
// The code lies in a pool block that the kernel owns. Kernels are built on one thread at a time; a built one may run on
// any thread. When the pool is exhausted, code_build throws and the previous code stays.
class CodeCompiler {
 public:
  // What follows the context are the generator's own parameters, compiled into the kernel.
  template <typename... Words>
  using Generator = void (*)(CodeContext*, Words...);

  CodeCompiler() = default;
  ~CodeCompiler();
  CodeCompiler(const CodeCompiler&) = delete;
  CodeCompiler& operator=(const CodeCompiler&) = delete;

  template <typename... Words>
  void code_build(Generator<Words...> generator, std::type_identity_t<Words>... words) {
    const auto call = [&](CodeContext* context) { generator(context, words...); };
    build([](const void* f, CodeContext* context) { (*static_cast<decltype(&call)>(f))(context); }, &call);
  }

  // Calls the kernel. Arguments are integers and addresses of at most 32 bits.
  template <typename... Arguments>
  void run(Arguments... arguments) const {
    static_assert(((std::is_integral_v<Arguments> || std::is_pointer_v<Arguments>)&&...) &&
                  ((sizeof(Arguments) <= 4) && ...));
    reinterpret_cast<void (*)(Arguments...)>(entry)(arguments...);
  }

  void* entry = nullptr;  // the first instruction; follows the calling convention of C
  void* block = nullptr;

  // Off, kernels do the same with more instructions. For tests.
  static bool optimise;

 private:
  void build(void (*run)(const void* generator, CodeContext*), const void* generator);
};
