#include "images/eim/Patches.h"

#include <bit>

namespace {

// Calls the action with each row of the pixels of a block, from its first to beyond its last.
template <class Image, class Action>
void forRows(Image& imageA, int32 xA, int32 yA, Action actionA) {
  for (int32 y = yA; y < std::min(yA + 4, imageA.height()); ++y) {
    actionA(imageA.row(y) + xA, imageA.row(y) + std::min(xA + 4, imageA.width()));
  }
}

}  // namespace

ebs_ByteArr eim_compress(const eim_TmplImage<uint8>& imageA) {
  ebs_ByteArr patches;
  for (int32 y = 0; y < imageA.height(); y += 4) {
    for (int32 x = 0; x < imageA.width(); x += 4) {
      uint8 min = 255, max = 0;
      forRows(imageA, x, y, [&](const uint8* first, const uint8* last) {
        const auto [rowMin, rowMax] = std::minmax_element(first, last);
        min = std::min(min, *rowMin);
        max = std::max(max, *rowMax);
      });
      const int32 bits = std::bit_width<uint8>(max - min);
      patches.append(bits);
      patches.append(min);
      uint32 word = 0;
      int32 filled = 0;
      forRows(imageA, x, y, [&](const uint8* first, const uint8* last) {
        for (; first < last; ++first) {
          word = word << bits | (*first - min);
          filled += bits;
          if (filled >= 8) patches.append(static_cast<uint8>(word >> (filled -= 8)));
        }
      });
      if (filled > 0) patches.append(static_cast<uint8>(word << (8 - filled)));
    }
  }
  return patches;
}

bool eim_decompress(const ebs_ByteArr& patchesA, int32 widthA, int32 heightA, eim_TmplImage<uint8>& imageA) {
  const int64 blocks = int64((widthA + 3) / 4) * ((heightA + 3) / 4);
  if (patchesA.size() < 2 * blocks) return false;
  imageA.size(widthA, heightA);
  const uint8* next = patchesA.begin();
  for (int32 y = 0; y < heightA; y += 4) {
    for (int32 x = 0; x < widthA; x += 4) {
      const int32 pixels = std::min(4, widthA - x) * std::min(4, heightA - y);
      if (patchesA.end() - next < 2 || next[0] > 8 || patchesA.end() - next < 2 + (pixels * next[0] + 7) / 8) {
        return false;
      }
      const int32 bits = *next++;
      const uint8 min = *next++;
      uint32 word = 0;
      int32 filled = 0;
      forRows(imageA, x, y, [&](uint8* first, uint8* last) {
        for (; first < last; ++first) {
          if (filled < bits) {
            word = word << 8 | *next++;
            filled += 8;
          }
          filled -= bits;
          *first = min + (word >> filled & ((1 << bits) - 1));
        }
      });
    }
  }
  return true;
}
