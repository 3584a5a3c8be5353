#include "mobiletv/kernels/code_blit.h"

#include <string.h>

#include <algorithm>

CodeBlit code_blit BUILT_AT(STARTUP_BLITTERS);

namespace {

void set_distances(PixelFormat2 format, const uint8_t* const* planes, int32_t (&distance)[2]) {
  for (int i = 0; i < 2; ++i) distance[i] = i + 1 < format.planes() ? planes[i + 1] - planes[i] : 0;
}

// FNV-1a. The colours are part of the code, so pictures with other ones need another blitter.
void hash_palette(const uint8_t* palette, int bits, uint32_t (&words)[2]) {
  uint64_t hash = 0xCBF29CE484222325;
  for (int i = 0; i < 4 << std::min(bits, 8); ++i) hash = (hash ^ palette[i]) * 0x100000001B3;
  memcpy(words, &hash, sizeof hash);
}

}  // namespace

void CodeBlit::operator()(uint8_t* const* dst_planes, const uint8_t* const* src_planes, const BlitConfig& wanted) {
  BlitConfig config = wanted;
  set_distances(config.dst_format, dst_planes, config.dst_distance);
  set_distances(config.src_format, src_planes, config.src_distance);
  const uint8_t* const palette = config.src_format.is_palette() ? src_planes[1] : nullptr;
  if (palette) hash_palette(palette, config.src_format.bits(), config.palette_hash);

  uint8_t* place = std::find_if(order_, order_ + kEntries, [&](int i) {
    return entries_[i].code.entry && memcmp(&entries_[i].config, &config, sizeof config) == 0;
  });
  if (place == order_ + kEntries) {
    Entry& oldest = entries_[*--place];
    oldest.code.code_build(blit_gen, &config, reinterpret_cast<const uint32_t*>(palette));
    oldest.config = config;
  }
  std::rotate(order_, place, place + 1);
  entries_[order_[0]].code(dst_planes[0], src_planes[0]);
}
