/*
 * Emits the instructions that load what one sample is made of and convert it: plain copies,
 * reversed words, table lookups, and conversions within RGB and between RGB and YUV. Constructors
 * put table addresses and factors into registers, and make then uses them inside the loops,
 * possibly several times for one loop body, so it must leave them unchanged. Choices such as words
 * or single bytes are settled while the code is generated and cost nothing in the loops.
 */
#include "mobiletv/kernels/code_blit_samples.h"

#include <algorithm>

#include "mobiletv/codegen/cpu_caps.h"
#include "mobiletv/kernels/code_pixel.h"

using namespace arm;

namespace {

void load(code_reg d, const BlitPlaces::Place& place, int bytes) {
  code_load_pixel(d, place.base, place.offset, bytes);
}

}  // namespace

void BlitMove::make(code_reg d, const BlitPlaces& places) { load(d, places.at[0], bytes_); }

void BlitReverse::make(code_reg d, const BlitPlaces& places) {
  load(d, places.at[0], 4);
  // The word 0x11223344 becomes 0x44332211 with single bytes and 0x33441122 with pairs.
  bytes_ == 1 ? rev(d, d) : ror(d, d, 16);
}

BlitIndex::BlitIndex(CodeData table, int component, int bits) : component_(component), bits_(bits) {
  address(table_, table);
}

void BlitIndex::make(code_reg d, const BlitPlaces& places) {
  code_var<0> index;
  load(index, places.at[0], 1);
  if (bits_ < 8) {  // the first pixel has the highest bits
    const int last = 8 / bits_ - 1;
    if (places.column.is_register) {
      code_var<0> shift;
      and_(shift, code_reg{places.column.value}, last);
      eor(shift, shift, last);
      mul(shift, shift, bits_);
      lsr(index, index, shift);
    } else {
      // With 2 bits, column 1 is shifted by (~1 & 3) * 2 = 4. The pixels before it are not masked
      // off: byte 0xB4 gives index 11 rather than 3, so the table has to answer to such indices
      // too.
      lsr(index, index, (~places.column.value & last) * bits_);
    }
  }
  if (component_ == 0) {
    ldr(d, table_, index).lsl(2);
  } else {
    // An ARM load takes either a register or a constant as its offset, so the register is added
    // first.
    add(index, table_, index).lsl(2);
    ldrb(d, index, component_);
  }
}

// Words are quicker than their bytes if one instruction can reverse them.
BlitRgb::BlitRgb(const BlitPicture& to, const BlitPicture& from)
    : by_components(from.has_byte_components() &&
                    (from.kind == BlitPicture::PLANAR_RGB ||
                     (to.has_byte_components() && (from.bits == 24 || !(code_cpu_caps & CPU_ARMV6))))),
      to_(to),
      from_(from) {}

void BlitRgb::make(code_reg d, const BlitPlaces& places) {
  if (!by_components) {
    load(d, places.at[0], from_.bytes());
    code_rgb_convert(d, d, to_.rgb, from_.rgb);
    return;
  }
  const RgbInfo& layout = to_.has_byte_components() ? to_.rgb : from_.rgb;
  code_var<0> part;
  for (int i = 0; i < 3; ++i) {
    load(part, places.at[i], 1);
    i == 0 ? lsl(d, part, layout.shift[i]) : orr(d, d, part).lsl(layout.shift[i]);
  }
  if (!to_.has_byte_components()) code_rgb_convert(d, d, to_.rgb, from_.rgb);
}

BlitRgbToYuv::BlitRgbToYuv(const BlitPicture& from, int component)
    : by_components(from.has_byte_components()), from_(from) {
  const auto& [factor, bias] = rgb_to_yuv[component];
  for (int i = 0; i < 3; ++i) {
    const int white = (1 << from.rgb.width[i]) - 1;
    // Scaled so that the highest value of a component, 31 for five bits, weighs as much as 255
    // would.
    mov(factors_[i], factor[i] * 255 / white);
  }
  mov(bias_, bias);
}

void BlitRgbToYuv::make(code_reg d, const BlitPlaces& places) {
  code_var<0> pixel, part;
  if (!by_components) load(pixel, places.at[0], from_.bytes());
  for (int i = 0; i < 3; ++i) {
    if (by_components) {
      load(part, places.at[i], 1);
    } else {
      lsr(part, pixel, from_.rgb.shift[i]);
      and_(part, part, (1 << from_.rgb.width[i]) - 1);
    }
    mla(d, part, factors_[i], i == 0 ? bias_ : d);
  }
  lsr(d, d, 15);
}

BlitYuvToRgb::BlitYuvToRgb(const RgbInfo& to, bool full_range)
    : to_(to), bits_(std::min({to.width[0], to.width[1], to.width[2], 8u})) {
  const YuvTable table(bits_, full_range);
  address(table_, code_data(&table, sizeof table));
  add(table_, table_, YuvTable::kOrigin);
}

void BlitYuvToRgb::load_chroma(const BlitPlaces& places) {
  code_var<0> u, v;
  load(u, places.at[1], 1);
  load(v, places.at[2], 1);
  ldr(u, table_, u).lsl(2).word |= kSubtract;
  ldr(v, table_, v).lsl(2).word |= kSubtract;
  lsr(chroma_[0], v, 8);
  and_(chroma_[0], chroma_[0], 0xFF);
  add(chroma_[1], v, u).lsr(16);
  and_(chroma_[1], chroma_[1], 0xFF);
  lsr(chroma_[2], u, 24);
}

void BlitYuvToRgb::make(code_reg d, const BlitPlaces& places) {
  // Chroma stays in its registers while the offset of U is the same: eight unscaled pixels with
  // halved chroma load it four times. Only U is compared, so V has to move along with it.
  if (places.first || places.at[1].offset != offset_) load_chroma(places);
  offset_ = places.at[1].offset;
  code_var<0> y, part;
  load(y, places.at[0], 1);
  for (int i = 0; i < 3; ++i) {
    // The table's bits go to the top of each component. In RGB565 it gives 5 bits, so green is
    // shifted by 5 + 6 - 5 = 6 and its lowest bit stays 0.
    const int shift = to_.shift[i] + to_.width[i] - bits_;
    add(part, chroma_[i], y).lsr(1);
    ldrb(part, table_, part);
    i == 0 ? lsl(d, part, shift) : orr(d, d, part).lsl(shift);
  }
}
