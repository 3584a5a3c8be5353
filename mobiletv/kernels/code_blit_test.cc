/*
 * Runs the generated blitters on small pictures and compares the results with a slow model that
 * works out each sample by itself. A Picture lies inside a larger block of random bytes, and its
 * layout comes from the hand-written kFormats instead of the code under test. Most checks need a
 * second picture with the same format, size and seed as the result: once the samples are cleared
 * in both, any other difference is a stray write. Further tests cover long lines, exact colours,
 * palettes, interlacing, the reuse of blitters and senseless source formats.
 */
#include "mobiletv/kernels/code_blit.h"

#include <utility>

#include "mobiletv/codegen/kernel_testing.h"

namespace {

// Where the components lie, by hand.
struct Format {
  enum Kind { INDEX, RGB, YUV };
  struct Component {
    int plane, offset, step;       // in bytes
    int shift_x = 0, shift_y = 0;  // log2 of the pixels that share one
    int bits = 8, low = 0;         // of the 16 bits there
  };

  PixelFormat2 code;
  Kind kind;
  // INDEX formats describe only the first one; color() reads their pixels by itself and leaves the
  // others alone.
  Component components[3];
  int chroma_lines = 1;  // that are as long as one of luma
};

constexpr Format kRgba = {PIX_RGBA, Format::RGB, {{0, 0, 4}, {0, 1, 4}, {0, 2, 4}}};
constexpr Format kYuv420 = {PIX_YUV420, Format::YUV, {{0, 0, 1}, {1, 0, 1, 1, 1}, {2, 0, 1, 1, 1}}};
constexpr Format kPalette = {PIX_PALETTE, Format::INDEX, {{0, 0, 1}}};
constexpr Format kFormats[] = {
    kRgba,
    kYuv420,
    kPalette,
    {PIX_RGB32, Format::RGB, {{0, 2, 4}, {0, 1, 4}, {0, 0, 4}}},
    {PIX_RGB24, Format::RGB, {{0, 2, 3}, {0, 1, 3}, {0, 0, 3}}},
    {PIX_RGB555, Format::RGB, {{0, 0, 2, 0, 0, 5, 10}, {0, 0, 2, 0, 0, 5, 5}, {0, 0, 2, 0, 0, 5, 0}}},
    {0x5651022, Format::RGB, {{0, 0, 2, 0, 0, 5, 11}, {0, 0, 2, 0, 0, 6, 5}, {0, 0, 2, 0, 0, 5, 0}}},
    {0x862, Format::RGB, {{0, 0, 1}, {1, 0, 1}, {2, 0, 1}}},
    {PIX_YUV420_COMPACT, Format::YUV, {{0, 0, 1}, {1, 0, 1, 1, 1}, {2, 0, 1, 1, 1}}, 2},
    {PIX_YUV420_TWO_PLANES, Format::YUV, {{0, 0, 1}, {1, 0, 2, 1, 1}, {1, 1, 2, 1, 1}}},
    {0x864, Format::YUV, {{0, 0, 1}, {1, 0, 1}, {2, 0, 1}}},
    {0x11024, Format::YUV, {{0, 0, 2}, {0, 1, 4, 1}, {0, 3, 4, 1}}},
    {0x888182C, Format::YUV, {{0, 0, 3}, {0, 1, 3}, {0, 2, 3}}},
    {PIX_GREY, Format::INDEX, {{0, 0, 1}}},
    {0x128, Format::INDEX, {{0, 0, 1}}},
    {0x421, Format::INDEX, {{0, 0, 1}}},
};

// The default seed gives the same colours in each run. The array is static because pictures keep a
// pointer to it as their second plane.
uint32_t* const palette = [] {
  static uint32_t colors[256];
  std::minstd_rand random;
  for (uint32_t& color : colors) color = random() & 0xFFFFFF;
  return colors;
}();

// A random picture inside a larger block.
class Picture {
 public:
  // The stride has room for 4 bytes a pixel and 12 more, and a spare line lies before the first
  // plane and after each full one, so that writes beyond the edges land in the block and are
  // noticed. 19 pixels give a stride of 88 bytes.
  Picture(const Format& format, int width, int height, uint32_t seed)
      : format(format), width(width), height(height), stride(4 * width + 12), block(4 * stride * (height + 2), seed) {
    // Puts extreme values among the random ones, 255 and 0 in turn, since clamping shows best
    // there.
    for (size_t i = 0; i < block.size(); i += 7) block.data()[i] = i % 2 ? 0 : 255;
    // Processors from ARMv6 on can load words from unaligned addresses, so they get a picture that
    // starts at an odd distance from the line.
    const bool any_address = code_cpu_caps & CPU_ARMV6;
    planes[0] = block.data() + stride + (any_address ? 3 : 4);
    planes[1] = planes[0] + (height + 1) * stride;
    // In PIX_YUV420, U and V lie side by side: each has the full stride, and V starts in the
    // middle of U's lines.
    planes[2] = planes[1] + (format.code == PIX_YUV420 ? stride / 2 : (height + 1) * stride);
    if (format.code.is_palette()) planes[1] = reinterpret_cast<uint8_t*>(palette);
  }

  uint8_t* at(int c, int x, int y) {
    const Format::Component& component = format.components[c];
    const int line = stride / (c ? format.chroma_lines : 1);
    return planes[component.plane] + component.offset + x * component.step + y * line;
  }

  int sample(int c, int x, int y) {
    const Format::Component& component = format.components[c];
    const uint8_t* place = at(c, x, y);
    // Two bytes are read even if the component has only one; the mask drops the rest. In RGB555,
    // the word 0x7C00 gives 0x7C00 >> 10 & 31 = 31 for red.
    return (place[0] | place[1] << 8) >> component.low & ((1 << component.bits) - 1);
  }

  // A component of a pixel, red, green and blue or Y, U and V, in the upper bits of a byte.
  int color(int c, int x, int y) {
    if (format.kind == Format::INDEX) {
      const int bits = format.code.bits(), last = (1 << bits) - 1;
      // The first pixel is in the highest bits. With 4 bits, pixel 3 is in byte 3 * 4 / 8 = 1 and
      // is shifted by 8 - 4 - 4 = 0.
      const int index = *at(0, x * bits / 8, y) >> (8 - bits - x * bits % 8) & last;
      const int grey = (format.code.is_reversed() ? last - index : index) * 255 / last;
      return format.code.is_palette() ? palette[index] >> (16 - 8 * c) & 255 : grey;
    }
    const Format::Component& component = format.components[c];
    return sample(c, x >> component.shift_x, y >> component.shift_y) << (8 - component.bits);
  }

  // Forgets all samples, packed pixels with all that they have, and nothing else.
  void clear() {
    const bool packed = format.code.planes() == 1;
    for (int c = 0; c < 3; ++c) {
      const Format::Component& component = format.components[c];
      for (int y = 0; y << component.shift_y < height; ++y) {
        for (int x = 0; x << component.shift_x < width; ++x) {
          // Packed pixels are wiped from their first byte on, including bytes that belong to no
          // component, because a blitter may write anything there.
          memset(at(c, x, y) - (packed ? component.offset : 0), 0, packed ? format.code.bits() / 8 : 1);
        }
      }
    }
  }

  Format format;
  int width, height, stride;
  TestBlock block;
  uint8_t* planes[3];
};

struct Expected {
  double color, error;
};

// What a component of a result should be, and how far it may be off. Television's colours, from ITU-R BT.601.
Expected expected_color(const Format& to, Picture& source, int c, int x, int y) {
  const int a = source.color(0, x, y), b = source.color(1, x, y), d = source.color(2, x, y);
  const int own[] = {a, b, d};
  const bool from_yuv = source.format.kind == Format::YUV;
  // Within one family of colours nothing is computed, so the result must be exact in the bits that
  // both formats have: 255 becomes 248 if one of them has five.
  if ((to.kind == Format::YUV) == from_yuv) {
    const int bits = std::min(to.components[c].bits, source.format.components[c].bits);
    return {double(own[c] >> (8 - bits) << (8 - bits)), 0};
  }
  if (from_yuv) {
    const double y = 1.164 * (a - 16), u = b - 128, v = d - 128;
    const double rgb[] = {y + 1.596 * v, y - 0.391 * u - 0.813 * v, y + 2.018 * u};
    // Components with fewer bits are compared with their low bits at 0, which alone can take away
    // 7 with five bits.
    const double error = to.components[0].bits == 8 ? 4.5 : 12;
    return {std::clamp(rgb[c], 0.0, 255.0), error};
  }
  // Brings the highest value to 1. Five bits end at 31 << 3 = 248, which is 256 - 8; eight bits
  // end at 255.
  const auto part = [&](int i) { return own[i] / (256.0 - (256 >> source.format.components[i].bits)); };
  const double red = part(0), green = part(1), blue = part(2);
  const double yuv[] = {16 + 65.481 * red + 128.553 * green + 24.966 * blue,
                        128 - 37.797 * red - 74.203 * green + 112 * blue,
                        128 + 112 * red - 93.786 * green - 18.214 * blue};
  return {yuv[c], 1.2};
}

// Checks each sample of the result, then clears it in both blocks, so that all other bytes can be compared.
void check(const BlitConfig& config, Picture& source, Picture& result, Picture& before) {
  for (int c = 0; c < 3; ++c) {
    const Format::Component& component = result.format.components[c];
    const int width = ((result.width - 1) >> component.shift_x) + 1;
    const int height = ((result.height - 1) >> component.shift_y) + 1;
    for (int y = 0; y < height; ++y) {
      for (int x = 0; x < width; ++x) {
        // The first of the pixels that share the sample, as the source has them.
        int column = (config.transform & BLIT_MIRROR ? width - 1 - x : x) << component.shift_x;
        // Turning happens in samples and only then are they made pixels. In a mirrored line of 19
        // pixels with halved chroma, sample 0 of 10 comes from pixel (10 - 1 - 0) * 2 = 18, not
        // from 17.
        int line = (config.transform & BLIT_FLIP ? height - 1 - y : y) << component.shift_y;
        int columns = result.width, lines = result.height;
        if (config.transform & BLIT_TRANSPOSE) {
          std::swap(column, line);
          std::swap(columns, lines);
        }
        // Sizes were swapped along with the places, so the scale is that of the source's own
        // direction. Column 37 of 38 comes from 37 * 19 / 38 = 18.
        column = column * source.width / columns;
        line = line * source.height / lines;
        const auto [expected, error] = expected_color(result.format, source, c, column, line);
        const int color = result.sample(c, x, y) << (8 - component.bits);
        ASSERT_NEAR(color, expected, error) << "component " << c << " at " << x << ", " << y;
      }
    }
  }
  // Has to come last, since it destroys the result. Both blocks began with the same bytes, so what
  // is left must be equal.
  for (Picture* picture : {&result, &before}) picture->clear();
  ASSERT_TRUE(result.block.same_as(before.block));
}

BlitConfig configuration(const Picture& source, const Picture& result) {
  BlitConfig config = {};
  config.dst_width = result.width;
  config.dst_height = result.height;
  config.dst_stride = result.stride;
  config.dst_format = result.format.code;
  config.src_format = source.format.code;
  config.src_width = source.width;
  config.src_height = source.height;
  config.src_stride = source.stride;
  return config;
}

// Each pair of formats in three sizes and eight orientations. Each kind of processor gets every fifth case, and all of
// them together each one.
TEST(CodeBlit, ConvertsScalesAndTurnsAllFormats) {
  int processor = 0;
  on_each_processor([&] {
    // Each processor starts its count one later: the first takes cases 5, 10 and so on, the second
    // 4, 9 and so on. At least five are needed to cover each case.
    int number = processor++;
    for (const Format& from : kFormats) {
      for (const Format& to : kFormats) {
        // Results are packed RGB or YUV in several planes; other formats occur only as sources.
        if (to.code.planes() == 1 ? to.kind != Format::RGB : to.kind != Format::YUV) continue;
        // The source has 19 x 10 pixels. The first size keeps them, the second doubles the width
        // and halves the height, and with the third the columns repeat only after 13 pixels, too
        // late for a group of eight.
        for (const auto& [width, height] : {std::pair(19, 10), {38, 5}, {13, 23}}) {
          for (uint32_t transform = 0; transform < 8; ++transform) {
            if (++number % 5) continue;
            Picture source(from, 19, 10, 1), result(to, width, height, 2), before(to, width, height, 2);
            BlitConfig config = configuration(source, result);
            config.transform = transform;
            CodeBlit blit;
            blit(result.planes, source.planes, config);
            // A failed ASSERT in check only leaves check itself, so the failure has to be passed
            // on to stop the test here.
            ASSERT_NO_FATAL_FAILURE(check(config, source, result, before))
                << std::hex << "from " << from.code << " to " << to.code << std::dec << ", " << width << " x " << height
                << ", transform " << transform;
          }
        }
      }
    }
  });
}

TEST(CodeBlit, FindsThePixelsOfLongLines) {
  // Each pixel holds its own column, so the result tells which one was taken. These widths put the
  // rounding of the fractional step to the test over up to 65535 pixels, both for steps a little
  // above or below one pixel and for very small ones.
  for (const auto& [width, wanted] : {std::pair(65536, 65535), {65535, 65536}, {3, 65000}, {1280, 719}}) {
    std::vector<uint32_t> line(width), result(wanted);
    for (int x = 0; x < width; ++x) line[x] = x;
    BlitConfig config = {};
    config.dst_width = wanted;
    config.src_width = width;
    config.dst_height = config.src_height = 1;
    config.dst_format = config.src_format = PIX_RGB32;
    BlitKernel kernel;
    kernel.code_build(CodeBlit::blit_gen, &config, nullptr);
    run_checked(kernel, reinterpret_cast<uint8_t*>(result.data()), reinterpret_cast<uint8_t*>(line.data()));
    // The product can pass 4 * 10^9, as with 65534 * 65536, which is too much for an int.
    for (int x = 0; x < wanted; ++x) ASSERT_EQ(int64_t{x} * width / wanted, result[x]) << x << " of " << wanted;
  }
}

TEST(CodeBlit, GivesTheColoursOfTelevisionAndJpeg) {
  struct {
    bool full_range;
    uint8_t yuv[3], rgb[3];
  } const kColors[] = {{false, {16, 128, 128}, {0, 0, 0}},        {false, {235, 128, 128}, {254, 254, 254}},
                       {false, {255, 128, 128}, {255, 255, 255}}, {false, {81, 90, 240}, {254, 0, 0}},
                       {true, {0, 128, 128}, {0, 0, 0}},          {true, {16, 128, 128}, {16, 16, 16}},
                       {true, {255, 128, 128}, {255, 255, 255}},  {true, {76, 85, 255}, {255, 0, 0}}};
  // Compared exactly, unlike the other conversions. Without the full range, a luma of 235 gives
  // 254, and 255 would go beyond white and is clamped to 255; with the full range, grey keeps its
  // value.
  for (const auto& [full_range, yuv, rgb] : kColors) {
    Picture source(kYuv420, 1, 1, 1), result(kRgba, 1, 1, 2);
    for (int c = 0; c < 3; ++c) *source.at(c, 0, 0) = yuv[c];
    BlitConfig config = configuration(source, result);
    config.full_range = full_range;
    CodeBlit()(result.planes, source.planes, config);
    for (int c = 0; c < 3; ++c) EXPECT_EQ(rgb[c], result.sample(c, 0, 0)) << int{yuv[0]} << ", component " << c;
  }
}

TEST(CodeBlit, PicturesKeepTheirOwnPalettes) {
  Picture source(kPalette, 4, 4, 1), result(kRgba, 4, 4, 2);
  uint32_t other[256];
  // Red is i / 2 here: even for 255, the lower bytes come to 0xFF7D and carry nothing into it.
  for (int i = 0; i < 256; ++i) other[i] = 0x10203 * (i / 2);
  const auto red = [&](const uint32_t* colors) { return colors[*source.at(0, 2, 1)] >> 16; };
  // The test would say nothing if both palettes had the same red for the one pixel that is looked
  // at.
  ASSERT_NE(red(palette), red(other));
  CodeBlit blit;
  // One CodeBlit serves all three calls, and only the palette's address changes. Going back to the
  // first palette shows whether colours of the second were kept.
  for (uint32_t* colors : {palette, other, palette}) {
    source.planes[1] = reinterpret_cast<uint8_t*>(colors);
    blit(result.planes, source.planes, configuration(source, result));
    EXPECT_EQ(red(colors), result.sample(0, 2, 1));
  }
}

TEST(CodeBlit, TakesEveryOtherLineOfInterlacedPictures) {
  on_each_processor([] {
    Picture source(kYuv420, 18, 12, 1), result(kRgba, 18, 12, 2), expected(kRgba, 18, 12, 2);
    BlitConfig config = configuration(source, result);
    config.line_shift = 1;
    CodeBlit()(result.planes, source.planes, config);
    config.line_shift = 0;
    // Half as many lines at twice the stride are the even lines of the same picture, which makes
    // the second call a model for the first.
    config.src_height /= 2;
    config.src_stride *= 2;
    CodeBlit()(expected.planes, source.planes, config);
    EXPECT_TRUE(result.block.same_as(expected.block));
  });
}

// With NEON, interlaced pictures that keep their format are blended, otherwise they have too few lines. So a picture
// tells for which processor its blitter was built, and with that, whether it was built anew.
TEST(CodeBlit, KeepsTheBlittersThatWereUsedLast) {
  const uint32_t caps = code_cpu_caps;
  if (!(caps & CPU_NEON)) return;
  Picture source(kYuv420, 50, 8, 1);
  CodeBlit blit;
  const auto is_blended = [&](int width) {
    // Only the width changes; the strides and planes remain those of 50 pixels. So each width asks
    // for another blitter over the same samples.
    source.width = width;
    Picture result(kYuv420, 50, 8, 2), expected(kYuv420, 50, 8, 2);
    result.width = width;
    BlitConfig config = configuration(source, result);
    config.line_shift = 1;
    blit(result.planes, source.planes, config);
    for (int c = 0; c < 3; ++c) {
      const int shift = c > 0, last = (8 >> shift) - 1;
      for (int y = 0; y <= last; ++y) {
        for (int x = 0; x < (width + shift) >> shift; ++x) {
          // The first and last lines stand in for neighbours they lack. A sample of 10 between 20
          // and 23 gives (20 + 23 + 1) / 2 = 22 and then (10 + 22 + 1) / 2 = 16.
          const int above = *source.at(c, x, std::max(y - 1, 0)), below = *source.at(c, x, std::min(y + 1, last));
          *expected.at(c, x, y) = (*source.at(c, x, y) + (above + below + 1) / 2 + 1) / 2;
        }
      }
    }
    return bool(result.block.same_as(expected.block));
  };
  // Eight widths, each with a blitter built for NEON.
  for (int width = 40; width < 48; ++width) EXPECT_TRUE(is_blended(width));
  // From here on, a blended result can only come from a blitter that was kept. Asking for 40 first
  // makes 41 the one unused for longest, so 48 takes its place; 41 is asked for last because
  // building it anew drops another.
  code_cpu_caps = caps & ~CPU_NEON;
  EXPECT_TRUE(is_blended(40));   // still there
  EXPECT_FALSE(is_blended(48));  // the ninth, in place of 41
  EXPECT_TRUE(is_blended(40));
  EXPECT_TRUE(is_blended(42));
  EXPECT_FALSE(is_blended(41));
  // The variable is global, so other tests would run without NEON if it were not restored.
  code_cpu_caps = caps;
}

// Formats and sizes come from files.
TEST(CodeBlit, StaysWithinTheResultWhateverTheSourceClaims) {
  Picture source(kYuv420, 64, 64, 1);
  std::minstd_rand random;
  for (int i = 0; i < 1000; ++i) {
    Picture result(i % 2 ? kRgba : kYuv420, 8, 8, 2), before(result.format, 8, 8, 2);
    BlitConfig config = configuration(source, result);
    // One number has at most 31 bits, so a second is shifted over it to reach the highest bit of
    // the format as well.
    config.src_format = random() << 8 ^ random();
    // Every tenth width is 0 or negative, and every ninth height is 0. The real source is 64 x 64,
    // larger than the 8 x 8 that the other cases claim.
    config.src_width = i % 10 ? 8 : -i;
    config.src_height = i % 9 ? 8 : 0;
    if (config.src_format.is_palette()) source.planes[1] = reinterpret_cast<uint8_t*>(palette);
    CodeBlit()(result.planes, source.planes, config);
    // The colours are not compared, as a random format has no expected ones; only bytes outside
    // the samples must be unchanged.
    for (Picture* picture : {&result, &before}) picture->clear();
    ASSERT_TRUE(result.block.same_as(before.block)) << std::hex << config.src_format;
  }
}

}  // namespace
