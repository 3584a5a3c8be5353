#include "mobiletv/base/bit_stream.h"

int get_dimension(BitInStream& bits, const int32_t* table) {
  int dimension = table[bits.get_bits(3)];
  // A negative value leads to two others, which the next bit chooses from.
  if (dimension < 0) dimension = table[static_cast<int>(bits.get_bits(1)) - dimension];
  if (dimension != 0) return dimension;
  int byte;
  do {
    byte = bits.get_bits(8);
    dimension += 4 * byte;
  } while (byte == 255);
  return dimension;
}
