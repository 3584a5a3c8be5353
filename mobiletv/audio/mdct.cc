#include "mobiletv/audio/mdct.h"

#include <math.h>

#include "mobiletv/audio/fixed_point.h"

namespace {

FFTComplex operator+(FFTComplex a, FFTComplex b) { return {wrap_add(a.re, b.re), wrap_add(a.im, b.im)}; }
FFTComplex operator-(FFTComplex a, FFTComplex b) { return {wrap_sub(a.re, b.re), wrap_sub(a.im, b.im)}; }

// (a + i b) * (c + i s), the second in Q31.
FFTComplex rotate(int32_t a, int32_t b, int32_t c, int32_t s) {
  const int32_t re = wrap_sub(mul_high(a, c), mul_high(b, s));
  const int32_t im = wrap_add(mul_high(a, s), mul_high(b, c));
  return {wrap_add(re, re), wrap_add(im, im)};
}
FFTComplex rotate(FFTComplex z, FFTComplex twiddle) { return rotate(z.re, z.im, twiddle.re, twiddle.im); }

// Joins value k of the half-length transform (a, b) with those of the two quarter-length ones, already rotated.
void butterfly(FFTComplex& a, FFTComplex& b, FFTComplex& c, FFTComplex& d, FFTComplex odd, FFTComplex odder) {
  const FFTComplex sum = odder + odd, difference = odder - odd;
  c = a - sum;
  a = a + sum;
  d = {wrap_add(b.re, difference.im), wrap_sub(b.im, difference.re)};
  b = {wrap_sub(b.re, difference.im), wrap_add(b.im, difference.re)};
}

// The conjugate-pair split-radix transform: one of half the length, two of a quarter, and a pass that joins them.
template <int kLength>
void fft(FFTComplex* z, const int32_t* costab) {
  constexpr int kQuarter = kLength / 4;
  fft<kLength / 2>(z, costab);
  fft<kQuarter>(z + 2 * kQuarter, costab);
  fft<kQuarter>(z + 3 * kQuarter, costab);

  FFTComplex *a = z, *b = a + kQuarter, *c = b + kQuarter, *d = c + kQuarter;
  butterfly(a[0], b[0], c[0], d[0], c[0], d[0]);
  const int32_t* cosines = costab + kQuarter;
  for (int k = 1; k < kQuarter; ++k) {
    const int32_t cosine = cosines[k], sine = cosines[kQuarter - k];
    butterfly(a[k], b[k], c[k], d[k], rotate(c[k].re, c[k].im, cosine, -sine), rotate(d[k].re, d[k].im, cosine, sine));
  }
}
template <>
void fft<1>(FFTComplex*, const int32_t*) {}
template <>
void fft<2>(FFTComplex* z, const int32_t*) {
  const FFTComplex first = z[0];
  z[0] = first + z[1];
  z[1] = first - z[1];
}

constexpr void (*fft_dispatch[])(FFTComplex*, const int32_t*) = {
    fft<4>,    fft<8>,    fft<16>,   fft<32>,   fft<64>,    fft<128>,   fft<256>,  fft<512>,
    fft<1024>, fft<2048>, fft<4096>, fft<8192>, fft<16384>, fft<32768>, fft<65536>};

// The place of input i before the reversal.
int split_radix_permutation(int i, int length, bool inverse) {
  if (length <= 2) return i & 1;
  const int half = length / 2, quarter = length / 4;
  if (!(i & half)) return 2 * split_radix_permutation(i, half, inverse);
  const int place = 4 * split_radix_permutation(i, quarter, inverse);
  return inverse == !(i & quarter) ? place + 1 : place - 1;
}

// The last step of all: rotates, and brings the values to their places.
void post_rotate(const FFTContext& context, FFTComplex* z) {
  const int half = 1 << context.nbits >> 1;
  for (int p = half - 1, q = half; p >= 0; --p, ++q) {
    const FFTComplex low = rotate(z[p], context.twiddles[p]), high = rotate(z[q], context.twiddles[q]);
    z[p] = {wrap_sub(0, low.re), high.im};
    z[q] = {wrap_sub(0, high.re), low.im};
  }
}

}  // namespace

void ff_mdct_init(FFTContext* context, int nbits, bool inverse) {
  const int m = 1 << (nbits - 2);
  context->nbits = nbits - 2;

  context->revtab.reset(pool_array<uint16_t>(nullptr, m));
  for (int i = 0; i < m; ++i) context->revtab[-split_radix_permutation(i, m, inverse) & (m - 1)] = i;

  context->costab.reset(pool_array<int32_t>(nullptr, m / 2));
  for (int length = 8; length <= m; length *= 2) {
    for (int i = 0; i < length / 4; ++i) context->costab[length / 4 + i] = to_fixed(cos(2 * M_PI * i / length), 31);
  }

  context->twiddles.reset(pool_array<FFTComplex>(nullptr, m));
  for (int i = 0; i < m; ++i) {
    const double angle = 2 * M_PI * (i + 0.125) / (4 * m);
    context->twiddles[i] = {to_fixed(-cos(angle), 31), to_fixed(inverse ? -sin(angle) : sin(angle), 31)};
  }
}

void ff_fft_calc(const FFTContext& context, FFTComplex* z) { fft_dispatch[context.nbits - 2](z, context.costab.get()); }

void ff_imdct_half(const FFTContext& context, int32_t* output, const int32_t* input) {
  auto* z = reinterpret_cast<FFTComplex*>(output);
  const int m = 1 << context.nbits;
  for (int k = 0; k < m; ++k) {
    const FFTComplex twiddle = context.twiddles[k];
    z[context.revtab[k]] = rotate(input[2 * m - 1 - 2 * k], input[2 * k], twiddle.re, twiddle.im);
  }
  ff_fft_calc(context, z);
  post_rotate(context, z);
}

void ff_imdct_calc(const FFTContext& context, int32_t* output, const int32_t* input) {
  const int quarter = 1 << context.nbits;
  int32_t* middle = output + quarter;
  ff_imdct_half(context, middle, input);
  for (int k = 0; k < quarter; ++k) {
    output[k] = wrap_sub(0, middle[quarter - 1 - k]);
    output[4 * quarter - 1 - k] = middle[quarter + k];
  }
}

void ff_mdct_calc(const FFTContext& context, int32_t* output, const int32_t* input) {
  auto* z = reinterpret_cast<FFTComplex*>(output);
  const int quarter = 1 << context.nbits, half = quarter / 2;
  const int32_t *second = input + quarter, *third = second + quarter, *fourth = third + quarter;
  const auto store = [&](int i, int32_t re, int32_t im) {
    z[context.revtab[i]] = rotate({re, im}, context.twiddles[i]);
  };
  for (int i = 0; i < half; ++i) {
    store(i, wrap_add(fourth[2 * i], fourth[-1 - 2 * i]), wrap_sub(second[2 * i], second[-1 - 2 * i]));
    store(half + i, wrap_sub(third[-1 - 2 * i], input[2 * i]), wrap_add(third[2 * i], fourth[quarter - 1 - 2 * i]));
  }
  ff_fft_calc(context, z);
  post_rotate(context, z);
}

void sine_window_init(int32_t* window, int length) {
  for (int i = 0; i < length; ++i) window[i] = to_fixed(sin((i + 0.5) * M_PI / (2 * length)), 31);
}

void ff_kbd_window_init(int32_t* window, double alpha, int length, double scale) {
  const double factor = (M_PI / length * alpha) * (M_PI / length * alpha);
  const auto bessel = [&](int i) {  // 50 terms of I0
    const double x = i * (length - i) * factor;
    double sum = 1;
    for (int j = 50; j > 0; --j) sum = sum * x / (j * j) + 1;
    return sum;
  };
  double total = 1;
  for (int i = 0; i < length; ++i) total += bessel(i);
  double sum = 0;
  for (int i = 0; i < length; ++i) {
    sum += bessel(i);
    window[i] = static_cast<int32_t>(sqrt(sum / total) * scale);
  }
}

void vector_mul_window(int32_t* output, const int32_t* before, const int32_t* block, const int32_t* window, int n) {
  for (int i = 0, j = 2 * n - 1; i < n; ++i, --j) {
    const int64_t old = before[i], fresh = block[n - 1 - i];
    const int32_t rising = window[i], falling = window[j];
    output[i] = (old * falling - fresh * rising) >> 31;
    output[j] = (old * rising + fresh * falling) >> 31;
  }
}
