#include "mobiletv/audio/aac_headers.h"

#include <algorithm>

#include "mobiletv/base/big_endian.h"

namespace {

constexpr int ff_mpeg4audio_sample_rates[16] = {96000, 88200, 64000, 48000, 44100, 32000, 24000,
                                                22050, 16000, 12000, 11025, 8000,  7350};
constexpr int ff_mpeg4audio_channels[8] = {0, 1, 2, 3, 4, 5, 6, 8};

constexpr int kStereo = 2;  // where the stream leaves it to its elements

int channels_of(int configuration) {
  return configuration % 8 == 0 ? kStereo : ff_mpeg4audio_channels[configuration % 8];
}

int read_object_type(BitInStream& bits) {
  const int type = bits.get_bits(5);
  return type == 31 ? 32 + bits.get_bits(6) : type;
}

int read_sample_rate(BitInStream& bits) {
  const int index = bits.get_bits(4);
  return index == 15 ? bits.get_bits(24) : ff_mpeg4audio_sample_rates[index];
}

uint32_t LatmGetValue(BitInStream& bits) {
  const int bytes = bits.get_bits(2) + 1;
  return bits.get_long_bits(8 * bytes);
}

bool read_stream_mux_config(CodecContext& context, BitInStream& bits) {
  const bool version1 = bits.get_bits(1);
  if (version1) {
    if (bits.get_bits(1)) return false;  // audioMuxVersionA: reserved
    LatmGetValue(bits);                  // taraBufferFullness
  }
  // One program with one layer, one frame at a time.
  const bool same_framing = bits.get_bits(1);
  const int others = bits.get_bits(6 + 4 + 3);
  if (!same_framing || others != 0) return false;

  const uint32_t length = version1 ? LatmGetValue(bits) : 0;
  const int start = bits.position();
  if (!aac_read_audio_config(context, bits)) return false;
  if (length > 0) {
    if (length > static_cast<uint32_t>(bits.size()) * 8 - start) return false;
    bits.seek(start + length);
  }

  if (bits.get_bits(3) != 0) return false;  // frameLengthType: of any length
  bits.skip_bits(8);                        // latmBufferFullness
  if (bits.get_bits(1)) {                   // otherDataPresent: its length
    if (version1) {
      LatmGetValue(bits);
    } else {
      while (bits.get_bits(9) >> 8) continue;
    }
  }
  if (bits.get_bits(1)) bits.skip_bits(8);  // CRC
  return true;
}

}  // namespace

int aac_sampling_index(int sample_rate) {
  const int* end = ff_mpeg4audio_sample_rates + 13;
  const int* found = std::find(ff_mpeg4audio_sample_rates, end, sample_rate);
  return found == end ? -1 : found - ff_mpeg4audio_sample_rates;
}

void aac_align(BitInStream& bits, int start) { bits.skip_bits((start - bits.position()) & 7); }

void aac_skip_pce(BitInStream& bits, int start) {
  bits.skip_bits(2 + 4);  // object type, sample rate
  int speakers = 0;
  for (int i = 0; i < 3; ++i) speakers += bits.get_bits(4);  // front, side, back: pair and tag each
  const int lfes = bits.get_bits(2), data = bits.get_bits(3), couplings = bits.get_bits(4);
  for (int mixdown_bits : {4, 4, 3}) {
    if (bits.get_bits(1)) bits.skip_bits(mixdown_bits);
  }
  bits.skip_bits(5 * speakers + 4 * lfes + 4 * data + 5 * couplings);
  aac_align(bits, start);
  const int comment = bits.get_bits(8);
  bits.skip_bits(8 * comment);
}

bool aac_read_audio_config(CodecContext& context, BitInStream& bits) {
  const int start = bits.position();
  int type = read_object_type(bits);
  context.sample_rate = read_sample_rate(bits);
  const int configuration = bits.get_bits(4);
  context.channels = channels_of(configuration);
  if (type == 5 || type == 29) {  // with spectral band replication, which doubles the rate: its core follows
    read_sample_rate(bits);
    type = read_object_type(bits);
  }
  context.aac_object_type = type;

  bits.skip_bits(1);                         // frameLengthFlag
  if (bits.get_bits(1)) bits.skip_bits(14);  // coreCoderDelay
  const bool extension = bits.get_bits(1);
  if (configuration == 0) {
    bits.skip_bits(4);
    aac_skip_pce(bits, start);
  }
  if (extension) {
    if (type == 22) bits.skip_bits(16);
    if (type == 17 || type == 19 || type == 20 || type == 23) bits.skip_bits(3);
    bits.skip_bits(1);
  }
  return bits.bits_left() >= 0;
}

bool aac_read_adts_header(CodecContext& context, BitInStream& bits) {
  if (bits.get_bits(12) != 0xFFF) return false;
  bits.skip_bits(3);
  const bool crc = !bits.get_bits(1);
  context.aac_object_type = bits.get_bits(2) + 1;
  context.sample_rate = ff_mpeg4audio_sample_rates[bits.get_bits(4)];
  bits.skip_bits(1);
  context.channels = channels_of(bits.get_bits(3));
  bits.skip_bits(4 + 13 + 11 + 2);
  if (crc) bits.skip_bits(16);
  return true;
}

bool aac_read_latm_header(CodecContext& context, BitInStream& bits) {
  if (bits.get_bits(11) != 0x2B7) return false;
  bits.skip_bits(13);
  const bool same_config = bits.get_bits(1);
  if (!same_config && !read_stream_mux_config(context, bits)) return false;
  while (bits.get_bits(8) == 255) continue;
  return true;
}

namespace {

constexpr int kFrameHeaderSize = 6;

// The length of the frame that begins here, or 0.
int framed_length(const uint8_t* frame, AacFraming* framing) {
  const int head = get_be16(frame);
  int length = 0;
  if (head >> 5 == 0x2B7) {
    *framing = AAC_LATM;
    length = 3 + ((head & 31) << 8 | frame[2]);
  } else if (aac_begins_adts(head)) {
    *framing = AAC_ADTS;
    length = (frame[3] & 3) << 11 | frame[4] << 3 | frame[5] >> 5;
  }
  return length > kFrameHeaderSize ? length : 0;
}

}  // namespace

const uint8_t* aac_find_frame_end(CodecContext& context, const uint8_t* start, const uint8_t* end,
                                  const uint8_t** substitute) {
  for (const uint8_t* frame = start; end - frame >= kFrameHeaderSize; ++frame) {
    AacFraming framing, next_framing;
    const int length = framed_length(frame, &framing);
    if (length == 0) continue;
    if (length > end - frame) return end + 1;
    // In the rest of a lost frame, samples may look like a header. They don't look like two.
    const uint8_t* const next = frame + length;
    const bool can_prove = frame > start && end - next >= kFrameHeaderSize;
    if (can_prove && (!framed_length(next, &next_framing) || next_framing != framing)) continue;
    context.need_parsing = framing;
    *substitute = frame;
    return next;
  }
  return end + 1;
}
