#include "mobiletv/audio/mpa_decoder.h"

#include <math.h>
#include <string.h>

#include <algorithm>

#include "mobiletv/audio/fixed_point.h"
#include "mobiletv/audio/tables/mpa.h"
#include "mobiletv/base/algorithm_builder.h"
#include "mobiletv/base/big_endian.h"

namespace {

// Intensity stereo: the first subband that both channels share.
int shared_from(const MpaHeader& header, int subbands) {
  return header.joint_stereo ? std::min((header.mode_extension + 1) * 4, subbands) : subbands;
}

// Coefficient i of the standard's window, Q16.
int32_t window_coefficient(int i) {
  if (i <= 256) return mpa_tables::window[i];
  return i % 64 ? -mpa_tables::window[512 - i] : mpa_tables::window[512 - i];
}

// Three samples of a subband, which may have one code together.
void read_triple(BitInStream& bits, int quantiser, int* codes) {
  const int width = mpa_tables::quant_bits[quantiser], levels = mpa_tables::quant_steps[quantiser];
  if (width > 0) {
    for (int i = 0; i < 3; ++i) codes[i] = bits.get_bits(width);
    return;
  }
  uint32_t together = bits.get_bits(-width);
  for (int i = 0; i < 3; ++i) {
    const uint32_t rest = uint64_t{together} * algorithm_builder.reciprocal[levels] >> 32;
    codes[i] = together - rest * levels;
    together = rest;
  }
}

}  // namespace

int MpaDecoder::codec_init() {
  for (int i = 0; i < 17; ++i) norm_[i] = (int64_t{1} << 31) / mpa_tables::quant_steps[i];
  for (int i = 0; i < 64; ++i) scale_[i] = pow(0.5, i / 3.0) * INT32_MAX;
  for (int i = 0; i < 512; ++i) {
    const int k = i % 32 <= 16 ? i : (i ^ 15) + 1;
    const int32_t coefficient = window_coefficient(k) * (k % 64 > 15 ? -0x4000 : 0x4000);
    window_[i % 16][i / 16] = window_[i % 16][i / 16 + 32] = coefficient;
  }
  layer3_.init();
  return 0;
}

void MpaDecoder::codec_flush() {
  memset(history_, 0, sizeof history_);
  layer3_.flush();
}

int MpaDecoder::codec_frame(const uint8_t* data, int size) {
  if (size < MpaHeader::kSize || !mpa_decode_header(&header_, get_be32(data))) return -1;
  context->sample_rate = header_.sample_rate;
  context->channels = header_.channels;
  context->bit_rate = header_.bit_rate * 1000;

  const int frame_size = std::min(size, header_.frame_size);
  BitInStream bits(data, frame_size);
  bits.skip_bits(8 * MpaHeader::kSize + (header_.has_crc ? 16 : 0));
  const int blocks = header_.layer == 1   ? mp_decode_layer1(bits)
                     : header_.layer == 2 ? mp_decode_layer2(bits)
                                          : layer3_.mp_decode_layer3(header_, bits, sb_samples_);
  if (blocks > 0) synthesise(blocks);
  return frame_size;
}

// Q25 times Q31 and half the factor: Q23.
int32_t MpaDecoder::dequantise(int quantiser, int code, int scale_factor) const {
  const int value = 2 * code + 1 - mpa_tables::quant_steps[quantiser];
  const int32_t fraction = int64_t{value} * norm_[quantiser] >> 6;
  return mul_high(fraction, scale_[scale_factor]);
}

// Both layers return how many samples each subband got, or 0 when the frame is cut off.
int MpaDecoder::mp_decode_layer1(BitInStream& bits) {
  constexpr int kBlocks = 12;
  const int bound = shared_from(header_, kSubbands), channels = header_.channels;
  CodedSubband subbands[kSubbands];
  for (int i = 0; i < kSubbands; ++i) {
    for (int channel = 0; channel < channels; ++channel) {
      if (channel == 0 || i < bound) {
        const int allocation = bits.get_bits(4);  // bits of a sample, less one
        subbands[i].quantisers[channel] = allocation < 3 ? 2 * (allocation - 1) : allocation + 1;
      } else {
        subbands[i].quantisers[1] = subbands[i].quantisers[0];
      }
    }
  }
  for (CodedSubband& subband : subbands) {
    for (int channel = 0; channel < channels; ++channel) {
      if (subband.quantisers[channel] >= 0) subband.scale_factors[channel][0] = bits.get_bits(6);
    }
  }

  memset(sb_samples_, 0, sizeof sb_samples_);
  for (int block = 0; block < kBlocks; ++block) {
    for (int i = 0; i < kSubbands; ++i) {
      for (int channel = 0, code = 0; channel < channels; ++channel) {
        const int quantiser = subbands[i].quantisers[channel];
        if (quantiser < 0) continue;
        if (channel == 0 || i < bound) code = bits.get_bits(quantiser == 0 ? 2 : mpa_tables::quant_bits[quantiser]);
        sb_samples_[channel][block][i] = dequantise(quantiser, code, subbands[i].scale_factors[channel][0]);
      }
    }
  }
  return bits.bits_left() < 0 ? 0 : kBlocks;
}

int MpaDecoder::mp_decode_layer2(BitInStream& bits) {
  constexpr int kTriples = 12, kTriplesInPart = 4;
  const int channels = header_.channels;
  const MpaAllocationTable table = mpa_select_table(header_.lsf, header_.sample_rate, header_.bit_rate, channels);
  const int bound = shared_from(header_, table.sblimit);
  CodedSubband subbands[kSubbands];
  read_layer2_subbands(bits, table, bound, subbands);

  memset(sb_samples_, 0, sizeof sb_samples_);
  for (int triple = 0; triple < kTriples; ++triple) {
    for (int i = 0; i < table.sblimit; ++i) {
      int codes[3] = {};
      for (int channel = 0; channel < channels; ++channel) {
        const int quantiser = subbands[i].quantisers[channel];
        if (quantiser < 0) continue;
        if (channel == 0 || i < bound) read_triple(bits, quantiser, codes);
        const int scale_factor = subbands[i].scale_factors[channel][triple / kTriplesInPart];
        for (int k = 0; k < 3; ++k) {
          sb_samples_[channel][3 * triple + k][i] = dequantise(quantiser, codes[k], scale_factor);
        }
      }
    }
  }
  return bits.bits_left() < 0 ? 0 : 3 * kTriples;
}

void MpaDecoder::read_layer2_subbands(BitInStream& bits, const MpaAllocationTable& table, int bound,
                                      CodedSubband* subbands) const {
  const int channels = header_.channels;
  const uint8_t* group = table.allocations;
  for (int i = 0; i < table.sblimit; ++i, group += 1 << *group) {
    for (int channel = 0; channel < channels; ++channel) {
      if (channel == 0 || i < bound) {
        const int allocation = bits.get_bits(*group);
        subbands[i].quantisers[channel] = allocation ? group[allocation] : -1;
      } else {
        subbands[i].quantisers[1] = subbands[i].quantisers[0];
      }
    }
  }

  uint8_t selections[kSubbands][2];  // which of the three scale factors are there
  for (int i = 0; i < table.sblimit; ++i) {
    for (int channel = 0; channel < channels; ++channel) {
      if (subbands[i].quantisers[channel] >= 0) selections[i][channel] = bits.get_bits(2);
    }
  }
  for (int i = 0; i < table.sblimit; ++i) {
    for (int channel = 0; channel < channels; ++channel) {
      if (subbands[i].quantisers[channel] < 0) continue;
      const int selection = selections[i][channel];
      uint8_t* const factors = subbands[i].scale_factors[channel];
      factors[0] = bits.get_bits(6);
      factors[1] = selection == 0 || selection == 3 ? bits.get_bits(6) : factors[0];
      factors[2] = selection < 2 ? bits.get_bits(6) : factors[1];
    }
  }
}

void MpaDecoder::synthesise(int blocks) {
  const int channels = header_.channels;
  if (synthesis_channels_ != channels) {
    code_build_mpa_synth(synthesise_, channels);
    synthesis_channels_ = channels;
  }
  for (int block = 0; block < blocks; ++block) {
    for (int channel = 0; channel < channels; ++channel) {
      synthesise_(output_ + kSubbands * block * channels + channel, sb_samples_[channel][block], history_[channel],
                  position_, window_);
    }
    position_ = (position_ - 2) & 31;
  }
  context->out_data[0] = reinterpret_cast<uint8_t*>(output_);
  context->out_linesize = kSubbands * blocks * channels * sizeof(int16_t);
}
