#include "mobiletv/audio/pow43_table.h"

#include <math.h>

void pow43_fill(uint32_t* words, int value) {
  double power = value * cbrt(value);
  for (int i = 0; i < 4; ++i, power *= 1.189207115002721) {  // 2^(1/4)
    int exponent;
    const double mantissa = frexp(power, &exponent);
    words[i] = (static_cast<uint32_t>(mantissa * UINT32_MAX) & ~31u) | exponent;
  }
}
