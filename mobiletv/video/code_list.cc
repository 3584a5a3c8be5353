#include "mobiletv/video/code_list.h"

#include <algorithm>
#include <bit>

// The codes in order, as vlc_alloc_table wants them, with others in the gaps between them.
Vector<int32_t> CodeList::nodes() {
  constexpr int kInvalid = -1 * 32;
  std::sort(codes_.begin(), codes_.end(), [](const Code& a, const Code& b) { return a.start < b.start; });
  Vector<int32_t> nodes;
  uint32_t position = 0;
  for (const Code& code : codes_) {
    while (position < code.start) {
      // The largest share that may begin here and ends before the code.
      const int free = 31 - std::countl_zero(code.start - position);
      const int size = std::min(free, std::countr_zero(position));
      nodes.append(kInvalid | (32 - size));
      position += 1u << size;
    }
    nodes.append(code.node);
    position += 1u << (32 - (code.node & 31));
  }
  nodes.append(kInvalid);
  return nodes;
}
