#include "mobiletv/audio/ac3_bit_allocation.h"

#include <string.h>

#include <algorithm>

#include "mobiletv/audio/tables/ac3.h"

namespace {

// Low bands mask less than others where the power rises steeply above them. `step` is for a rise of 256.
int next_low_compensation(int compensation, int power, int next_power, int step) {
  if (next_power == power + 256) return step;
  return next_power < power ? std::max(compensation - 64, 0) : compensation;
}

int next_low_compensation(int compensation, const int16_t* band_psd, int band) {
  if (band >= 20) return std::max(compensation - 128, 0);
  return next_low_compensation(compensation, band_psd[band], band_psd[band + 1], band < 7 ? 384 : 320);
}

}  // namespace

void ff_ac3_bit_alloc_calc_psd(const uint8_t* exponents, int start, int end, int16_t* psd, int16_t* band_psd) {
  for (int bin = start; bin < end; ++bin) psd[bin] = 3072 - exponents[bin] * 128;

  for (int bin = start, band = ac3_tables::bin_to_band[start]; bin < end; ++band) {
    int sum = psd[bin++];
    for (const int band_end = std::min<int>(ac3_tables::band_start[band + 1], end); bin < band_end; ++bin) {
      const int larger = std::max<int>(sum, psd[bin]);
      sum = larger + ac3_tables::log_add[std::min(larger - ((sum + psd[bin] + 1) >> 1), 255)];
    }
    band_psd[band] = sum;
  }
}

bool ff_ac3_bit_alloc_calc_mask(const AC3BitAllocParameters& parameters, const int16_t* band_psd, int start, int end,
                                int fast_gain, bool is_lfe, const Ac3DeltaBitAllocation& delta, int16_t* mask) {
  const int first = ac3_tables::bin_to_band[start], last = ac3_tables::bin_to_band[end - 1];
  int16_t excitation[kAc3Bands];
  int fast_leak = 0, slow_leak = 0;
  int band = first;
  const auto leak = [&] {
    fast_leak = std::max(fast_leak - parameters.fast_decay, band_psd[band] - fast_gain);
    slow_leak = std::max(slow_leak - parameters.slow_decay, band_psd[band] - parameters.slow_gain);
  };

  if (first == 0) {
    int compensation = 0;
    const auto compensate = [&] {
      if (!is_lfe || band != 6) compensation = next_low_compensation(compensation, band_psd, band);
    };
    // The leaks begin where the power no longer falls.
    for (bool falls = true; band < 7 && falls; ++band) {
      compensate();
      fast_leak = band_psd[band] - fast_gain;
      slow_leak = band_psd[band] - parameters.slow_gain;
      excitation[band] = fast_leak - compensation;
      falls = band < 2 || (is_lfe && band == 6) || band_psd[band] > band_psd[band + 1];
    }
    for (; band < std::min(last + 1, 22); ++band) {
      compensate();
      leak();
      excitation[band] = std::max(fast_leak - compensation, slow_leak);
    }
  } else {
    fast_leak = (parameters.cpl_fast_leak << 8) + 768;
    slow_leak = (parameters.cpl_slow_leak << 8) + 768;
  }
  for (; band <= last; ++band) {
    leak();
    excitation[band] = std::max(fast_leak, slow_leak);
  }

  for (band = first; band <= last; ++band) {
    const int below = parameters.db_per_bit - band_psd[band];
    if (below > 0) excitation[band] += below >> 2;
    const int16_t threshold =
        ac3_tables::hearing_threshold[band >> parameters.sample_rate_shift][parameters.sample_rate_code];
    mask[band] = std::max(threshold, excitation[band]);
  }

  if (delta.mode > Ac3DeltaBitAllocation::NEW) return true;
  band = 0;
  for (int i = 0; i < delta.count; ++i) {
    const auto [offset, length, value] = delta.segments[i];
    band += offset;
    if (band >= kAc3Bands || length > kAc3Bands - band) return false;
    const int change = (value < 4 ? value - 4 : value - 3) * 128;
    for (const int segment_end = band + length; band < segment_end; ++band) mask[band] += change;
  }
  return true;
}

void ff_ac3_bit_alloc_calc_bap(const int16_t* mask, const int16_t* psd, int start, int end, int snr_offset, int floor,
                               uint8_t* bap) {
  if (snr_offset == ac3_snr_offset(0, 0)) {
    memset(bap, 0, 256);
    return;
  }
  for (int bin = start, band = ac3_tables::bin_to_band[start]; bin < end; ++band) {
    const int level = (std::max(mask[band] - snr_offset - floor, 0) & 0x1FE0) + floor;
    for (const int band_end = std::min<int>(ac3_tables::band_start[band + 1], end); bin < band_end; ++bin) {
      bap[bin] = ac3_tables::bap[std::clamp((psd[bin] - level) >> 5, 0, 63)];
    }
  }
}
