#pragma once

// For tests of kernels that a plain function inside FFmpeg can be compared with. Include from *_test.cc files only.

extern "C" {
#include <libavcodec/avcodec.h>
#include <libavutil/cpu.h>

// These fill a table of functions.
void ff_hpeldsp_init(void** table, int flags);
void ff_h264qpel_init(void** table, int bits);
void ff_h264chroma_init(void** table, int bits);
void ff_h264dsp_init(void** table, int bits, int chroma_format);
void ff_rv30dsp_init(void** table);
void ff_rv40dsp_init(void** table);
void ff_vc1dsp_init(void** table);
void ff_wmv2dsp_init(void** table);
}

#include "mobiletv/codegen/kernel_testing.h"

// The functions that one of FFmpeg's own initialisers chooses for a processor without extensions.
class ReferenceTable {
 public:
  explicit ReferenceTable(void (*init)(void** table)) {
    av_force_cpu_flags(0);
    init(functions_);
    av_force_cpu_flags(-1);
  }

  // The arguments must have the types of the function.
  template <typename... Arguments>
  void call(int place, Arguments... arguments) const {
    reinterpret_cast<void (*)(Arguments...)>(functions_[place])(arguments...);
  }

 private:
  void* functions_[400] = {};
};

// Random samples, most of them at the ends of their range, where filters overflow.
inline TestBlock noise(size_t size, uint32_t seed) {
  TestBlock block(size, seed);
  for (size_t i = 0; i < size; ++i) {
    uint8_t& sample = block.data()[i];
    sample = sample < 100 ? 0 : sample >= 156 ? 255 : sample;
  }
  return block;
}
