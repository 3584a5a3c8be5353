#include "mobiletv/kernels/code_pixel.h"

#include <algorithm>

#include "mobiletv/codegen/cpu_caps.h"

using namespace arm;

namespace {

// Bits that go the same way from one layout to the other.
struct Move {
  uint32_t mask;
  int left;  // places, negative to the right
};

struct Moves {
  Move moves[3];
  int count = 0;

  Moves(const RgbInfo& to, const RgbInfo& from) {
    for (int i = 0; i < 3; ++i) {
      const int width = std::min(to.width[i], from.width[i]);
      const int source = from.shift[i] + from.width[i] - width;
      const Move move = {((1u << width) - 1) << source, int(to.shift[i] + to.width[i]) - width - source};
      Move* const end = moves + count;
      Move* const same = std::find_if(moves, end, [&](const Move& other) { return other.left == move.left; });
      if (same == end) {
        moves[count++] = move;
      } else {
        same->mask |= move.mask;
      }
    }
  }
};

bool is_whole_bytes(const RgbInfo& info) { return info.width[0] == 8 && info.width[1] == 8 && info.width[2] == 8; }

}  // namespace

void code_load_pixel(code_reg d, code_reg base, int offset, int bytes) {
  if (bytes == 3) {
    code_var<0> high;
    ldrb(high, base, offset + 2);
    if (code_cpu_caps & CPU_ARMV6) {
      ldrh(d, base, offset);
    } else {
      code_var<0> middle;
      ldrb(middle, base, offset + 1);
      ldrb(d, base, offset);
      orr(d, d, middle).lsl(8);
    }
    orr(d, d, high).lsl(16);
  } else if (bytes == 4) {
    CodeInst& load = ldr(d, base, offset);
    if (code_cpu_caps & CPU_ARMV6) load.unaligned();
  } else {
    bytes == 1 ? ldrb(d, base, offset) : ldrh(d, base, offset);
  }
}

void code_store_pixel(code_reg s, code_reg base, int offset, int bytes) {
  if (bytes == 3) {
    code_var<0> part;
    strb(s, base, offset);
    lsr(part, s, 8);
    strb(part, base, offset + 1);
    lsr(part, s, 16);
    strb(part, base, offset + 2);
  } else if (bytes == 4) {
    CodeInst& store = str(s, base, offset);
    if (code_cpu_caps & CPU_ARMV6) store.unaligned();
  } else {
    bytes == 1 ? strb(s, base, offset) : strh(s, base, offset);
  }
}

void code_rgb_convert(code_reg d, code_reg s, const RgbInfo& to, const RgbInfo& from) {
  const Moves all(to, from);
  if (all.count == 3 && is_whole_bytes(to) && is_whole_bytes(from) && code_cpu_caps & CPU_ARMV6) {
    rev(d, s);
    lsr(d, d, 8);
    return;
  }
  code_var<0> result, part;
  for (int i = 0; i < all.count; ++i) {
    const auto [mask, left] = all.moves[i];
    const code_reg target = i == 0 ? result : part;
    and_(target, s, mask);
    if (i == 0) {
      left > 0 ? lsl(result, result, left) : lsr(result, result, -left);
    } else {
      left > 0 ? orr(result, result, part).lsl(left) : orr(result, result, part).lsr(-left);
    }
  }
  mov(d, result);
}

uint32_t rgb_convert(uint32_t pixel, const RgbInfo& to, const RgbInfo& from) {
  uint32_t result = 0;
  const Moves all(to, from);
  for (int i = 0; i < all.count; ++i) {
    const auto [mask, left] = all.moves[i];
    result |= left > 0 ? (pixel & mask) << left : (pixel & mask) >> -left;
  }
  return result;
}
