// The generator of blitters. Each plane of the result is made by loops of its own, which have all that the
// configuration says compiled in.

#include <stdlib.h>

#include <algorithm>

#include "mobiletv/codegen/cpu_caps.h"
#include "mobiletv/kernels/code_blit.h"
#include "mobiletv/kernels/code_blit_copy.h"
#include "mobiletv/kernels/code_blit_loop.h"

using namespace arm;

namespace {

class BlitContext {
 public:
  BlitContext(const BlitConfig& config, const uint32_t* palette, code_reg dst, code_reg src)
      : config_(config),
        palette_(palette),
        dst_(dst),
        src_(src),
        to_(config.dst_format, config.dst_step, config.dst_stride, config.dst_distance),
        from_(config.src_format, 0, config.src_stride, config.src_distance) {}

  void blit() {
    if (config_.dst_format.planes() == 1) {
      blit_pixels();
    } else if (to_.kind == BlitPicture::YUV) {
      blit_planes();
    }
  }

  // Both pictures have the same size and, but for the lengths of lines, the same format.
  void copy_planes(bool blend) {
    const PixelFormat2 format = config_.dst_format;
    int to = 0, from = 0;
    for (int i = 0; i < std::min(format.planes(), 3); ++i) {
      BlitCopy copy = {int((int64_t{config_.dst_width} * format.bits() + 7) / 8), config_.dst_height,
                       config_.dst_stride, config_.src_stride, blend};
      if (i > 0) {
        copy.bytes = blit_samples(config_.dst_width, format.chroma_shift_x()) << format.chroma_step_shift();
        copy.lines = blit_samples(config_.dst_height, format.chroma_shift_y());
        copy.dst_stride = format.chroma_linesize(copy.dst_stride);
        copy.src_stride = config_.src_format.chroma_linesize(copy.src_stride);
        to += config_.dst_distance[i - 1];
        from += config_.src_distance[i - 1];
      }
      copy_at(copy, to, from);
    }
  }

 private:
  void copy_at(const BlitCopy& copy, int to, int from) {
    code_var<0> dst, src;
    add(dst, dst_, to);
    add(src, src_, from);
    blit_copy(copy, dst, src);
  }

  void blit_pixels() {
    const bool is_rgb = to_.kind == BlitPicture::PACKED_RGB;
    const BlitTarget target(config_, to_.pixels(), to_.bytes());
    if (config_.dst_format == config_.src_format) {
      if (is_rgb || (to_.kind == BlitPicture::INDEXED && to_.bits >= 8)) blit_plane(target, from_.pixels());
    } else if (!is_rgb) {
      return;
    } else if (from_.kind == BlitPicture::INDEXED) {
      const IndexTable table(config_.src_format, palette_, &to_.rgb);
      BlitIndex sample(code_data(&table, sizeof table), 0, from_.bits);
      blit_pixels(target, sample);
    } else if (from_.kind == BlitPicture::YUV) {
      BlitYuvToRgb sample(to_.rgb, config_.full_range);
      blit_components(target, sample);
    } else if (from_.kind != BlitPicture::UNKNOWN) {
      BlitRgb sample(to_, from_);
      sample.by_components ? blit_components(target, sample) : blit_pixels(target, sample);
    }
  }

  void blit_planes() {
    CodeData table = {};
    if (from_.kind == BlitPicture::INDEXED) {
      const IndexTable colors(config_.src_format, palette_, nullptr);
      table = code_data(&colors, sizeof colors);
    }
    for (int i = 0; i < 3; ++i) {
      const BlitTarget target(config_, to_.planes[i], 1);
      if (from_.kind == BlitPicture::YUV) {
        blit_plane(target, from_.planes[i]);
      } else if (from_.kind == BlitPicture::INDEXED) {
        BlitIndex sample(table, i, from_.bits);
        blit_pixels(target, sample);
      } else if (from_.kind != BlitPicture::UNKNOWN) {
        BlitRgbToYuv sample(from_, i);
        sample.by_components ? blit_components(target, sample) : blit_pixels(target, sample);
      }
    }
  }

  void blit_pixels(const BlitTarget& target, BlitSample& sample) {
    const BlitPlane pixels = from_.pixels();
    blit_general(target, sample, &pixels, 1, dst_, src_);
  }

  void blit_components(const BlitTarget& target, BlitSample& sample) {
    blit_general(target, sample, from_.planes, 3, dst_, src_);
  }

  // Samples that stay as they are.
  void blit_plane(BlitTarget target, BlitPlane from) {
    const int bytes = target.bytes;
    const bool same_columns = target.columns.is(1 << from.shift_x) && from.step == bytes;
    if (same_columns && target.plane.step == bytes && target.lines.is(1 << from.shift_y)) {
      copy_at({target.width * bytes, target.height, target.plane.stride, from.stride, false}, target.plane.offset,
              from.offset);
      return;
    }
    if (same_columns && target.plane.step == -bytes && bytes <= 2 && code_cpu_caps & CPU_ARMV6) {
      reverse_words(target, from);
      if (target.width == 0) return;
    }
    BlitMove sample(bytes);
    blit_general(target, sample, &from, 1, dst_, src_);
  }

  // Mirrors a plane of small samples as far as its lines have whole words, and leaves the rest.
  void reverse_words(BlitTarget& target, BlitPlane& from) {
    const int bytes = target.bytes, words = target.width * bytes / 4;
    if (words == 0) return;
    BlitTarget word_target = target;
    word_target.bytes = 4;
    word_target.width = words;
    word_target.plane.offset -= 4 - bytes;
    word_target.plane.step = -4;
    BlitPlane word_source = from;
    word_source.step = 4;
    BlitReverse sample(bytes);
    blit_general(word_target, sample, &word_source, 1, dst_, src_);
    target.width -= words * 4 / bytes;
    target.plane.offset -= words * 4;
    from.offset += words * 4;
  }

  const BlitConfig& config_;
  const uint32_t* const palette_;
  const code_reg dst_, src_;
  const BlitPicture to_, from_;
};

bool is_valid(const BlitConfig& config) {
  const auto is_size = [](int size) { return size > 0 && size <= 65536; };
  const auto fits = [](int64_t stride, int height) { return std::abs(stride * height) <= INT32_MAX; };
  return is_size(config.dst_width) && is_size(config.dst_height) && is_size(config.src_width) &&
         is_size(config.src_height) && fits(config.dst_stride, config.dst_height) &&
         fits(config.src_stride, config.src_height);
}

// Whether planes can be copied as they are.
bool is_alike(const BlitConfig& config) {
  const uint32_t of_lines = config.dst_format.planes() > 1 ? 0x0F000010 : 0;
  const int step = (config.dst_format.bits() + 7) / 8;
  return config.transform == 0 && ((config.dst_format ^ config.src_format) & ~of_lines) == 0 &&
         config.dst_width == config.src_width && config.dst_height == config.src_height &&
         (config.dst_step == 0 || config.dst_step == step);
}

}  // namespace

void CodeBlit::blit_gen(CodeContext*, const BlitConfig* wanted, const uint32_t* palette) {
  code_var<0> dst, src;
  code_distinct_pointers();
  BlitConfig config = *wanted;
  const bool blend =
      config.line_shift > 0 && config.dst_format.is_yuv() && code_cpu_caps & CPU_NEON && is_alike(config);
  if (!blend) {
    const int shift = std::clamp(config.line_shift, 0, 16);
    config.src_height >>= shift;
    config.src_stride <<= shift;
  }
  if (!is_valid(config)) return;
  BlitContext context(config, palette, dst, src);
  is_alike(config) ? context.copy_planes(blend) : context.blit();
}
