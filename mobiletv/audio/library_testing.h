#pragma once

// The installed codec library as a second opinion on audio codecs: it makes streams and decodes what our decoders
// decode. Include from *_test.cc files only.

extern "C" {
#include <libavcodec/avcodec.h>
#include <libavutil/channel_layout.h>
#include <libavutil/opt.h>
}

#include <gtest/gtest.h>
#include <math.h>

#include <algorithm>
#include <random>
#include <stdexcept>
#include <string>
#include <vector>

#include "mobiletv/base/vlc.h"
#include "mobiletv/codec_base/codec_testing.h"

using Bytes = std::vector<uint8_t>;
using Sound = std::vector<int16_t>;  // interleaved

template <typename T>
void append(std::vector<T>& to, const std::vector<T>& more) {
  to.insert(to.end(), more.begin(), more.end());
}

// What one of our decoders made of its last packet.
inline Sound output_of(const CodecContext& context) {
  auto* samples = reinterpret_cast<const int16_t*>(context.out_data[0]);
  return Sound(samples, samples + context.out_linesize / 2);
}

// True when the parser cuts the frame of `size` bytes at `place` out of the stream, and asks for more as long as a byte
// of it is missing.
inline bool cuts_out(FrameEndParser parse, const Bytes& stream, int place, int size) {
  CodecContext context;
  const uint8_t *const start = stream.data(), *frame = nullptr;
  for (int missing = 1; missing <= place + size; ++missing) {
    const uint8_t* const end = start + place + size - missing;
    if (parse(context, start, end, &frame) <= end) return false;
  }
  return parse(context, start, start + stream.size(), &frame) == start + place + size && frame == start + place;
}

// The root of the mean square, in units of the last place. Both must have the same length.
inline double difference(const Sound& a, const Sound& b) {
  if (a.size() != b.size()) return INFINITY;
  double sum = 0;
  for (size_t i = 0; i < a.size(); ++i) sum += (a[i] - b[i]) * (a[i] - b[i]);
  return a.empty() ? 0 : sqrt(sum / a.size());
}

struct CodedSound {
  std::vector<Bytes> packets;
  Bytes extradata;
};

// Chords with drum hits, different on each channel.
inline Sound make_music(int sample_rate, int channels, double seconds, double hits = 1) {
  const int frames = static_cast<int>(sample_rate * seconds);
  Sound music(frames * channels);
  uint32_t random = 1;
  for (int i = 0; i < frames; ++i) {
    const double time = double(i) / sample_rate, since_hit = fmod(time, 0.24);
    for (int channel = 0; channel < channels; ++channel) {
      random = random * 1664525 + 1013904223;
      const double hit = exp(-since_hit * 60) * static_cast<int32_t>(random) * 0x1p-31;
      double chord = 0;
      for (int tone = 0; tone < 4; ++tone) chord += sin(2 * M_PI * 220 * (channel + 2 + tone) * time);
      music[i * channels + channel] = static_cast<int16_t>(3000 * chord + 12000 * hits * hit);
    }
  }
  return music;
}

// One codec of the library.
class LibraryCodec {
 public:
  // `options` like "b=192000:aac_pns=0".
  LibraryCodec(const AVCodec* codec, int sample_rate, int channels, const std::string& options, const Bytes& extradata,
               int block_align = 0)
      : context_(avcodec_alloc_context3(codec)), frame_(av_frame_alloc()), packet_(av_packet_alloc()) {
    av_log_set_level(AV_LOG_ERROR);
    context_->sample_rate = sample_rate;
    context_->block_align = block_align;
    av_channel_layout_default(&context_->ch_layout, channels);
    if (codec->sample_fmts) context_->sample_fmt = codec->sample_fmts[0];
    if (!extradata.empty()) {
      context_->extradata = static_cast<uint8_t*>(av_mallocz(extradata.size() + AV_INPUT_BUFFER_PADDING_SIZE));
      context_->extradata_size = extradata.size();
      std::copy(extradata.begin(), extradata.end(), context_->extradata);
    }
    AVDictionary* dictionary = nullptr;
    av_dict_parse_string(&dictionary, options.c_str(), "=", ":", 0);
    expect(avcodec_open2(context_, codec, &dictionary) == 0, "the codec opens");
    expect(av_dict_count(dictionary) == 0, "the codec has these options");
    av_dict_free(&dictionary);
  }
  ~LibraryCodec() {
    av_packet_free(&packet_);
    av_frame_free(&frame_);
    avcodec_free_context(&context_);
  }
  LibraryCodec(const LibraryCodec&) = delete;

  CodedSound encode(const Sound& sound) {
    CodedSound coded;
    const int channels = context_->ch_layout.nb_channels, length = sound.size() / channels;
    const int block = context_->frame_size ? context_->frame_size : 4096;
    for (int start = 0; start < length; start += block) {
      frame_->nb_samples = std::min(block, length - start);
      frame_->format = context_->sample_fmt;
      av_channel_layout_copy(&frame_->ch_layout, &context_->ch_layout);
      expect(av_frame_get_buffer(frame_, 0) == 0, "there is memory");
      for (int i = 0; i < frame_->nb_samples * channels; ++i) set_sample(i, sound[start * channels + i]);
      frame_->pts = start;
      expect(avcodec_send_frame(context_, frame_) == 0, "the encoder takes the sound");
      av_frame_unref(frame_);
      take_packets(&coded);
    }
    avcodec_send_frame(context_, nullptr);
    take_packets(&coded);
    if (coded.extradata.empty()) {
      coded.extradata.assign(context_->extradata, context_->extradata + context_->extradata_size);
    }
    return coded;
  }

  // What the packet gives, rounded to 16 bits; nothing when the library refuses it.
  Sound decode(const Bytes& bytes) {
    Sound sound;
    decode(bytes, &sound);
    return sound;
  }
  // Without `sound`, for measurements, the samples are left as the library has them.
  void decode(const Bytes& bytes, Sound* sound) {
    av_new_packet(packet_, bytes.size());
    std::copy(bytes.begin(), bytes.end(), packet_->data);
    avcodec_send_packet(context_, packet_);
    av_packet_unref(packet_);
    while (avcodec_receive_frame(context_, frame_) == 0) {
      const int count = sound ? frame_->nb_samples * frame_->ch_layout.nb_channels : 0;
      for (int i = 0; i < count; ++i) sound->push_back(std::clamp<long>(lrint(32768 * sample(i)), -32768, 32767));
    }
  }

 private:
  static void expect(bool condition, const char* what) {
    if (!condition) throw std::runtime_error(std::string("expected that ") + what);
  }

  void take_packets(CodedSound* coded) {
    while (avcodec_receive_packet(context_, packet_) == 0) {
      size_t size = 0;
      const uint8_t* extradata = av_packet_get_side_data(packet_, AV_PKT_DATA_NEW_EXTRADATA, &size);
      if (extradata) coded->extradata.assign(extradata, extradata + size);  // replaces what the codec began with
      if (packet_->size > 0) coded->packets.emplace_back(packet_->data, packet_->data + packet_->size);
      av_packet_unref(packet_);
    }
  }

  // Where sample `i` of the interleaved sound is in the frame, as an array of T.
  template <typename T>
  T& place(int i) {
    const int channels = frame_->ch_layout.nb_channels;
    const bool planar = av_sample_fmt_is_planar(static_cast<AVSampleFormat>(frame_->format));
    T** planes = reinterpret_cast<T**>(frame_->extended_data);
    return planar ? planes[i % channels][i / channels] : planes[0][i];
  }
  double sample(int i) {
    switch (av_get_packed_sample_fmt(static_cast<AVSampleFormat>(frame_->format))) {
      case AV_SAMPLE_FMT_U8:
        return (place<uint8_t>(i) - 128) * 0x1p-7;
      case AV_SAMPLE_FMT_S16:
        return place<int16_t>(i) * 0x1p-15;
      case AV_SAMPLE_FMT_S32:
        return place<int32_t>(i) * 0x1p-31;
      default:
        return place<float>(i);
    }
  }
  void set_sample(int i, int16_t value) {
    switch (av_get_packed_sample_fmt(static_cast<AVSampleFormat>(frame_->format))) {
      case AV_SAMPLE_FMT_U8:
        place<uint8_t>(i) = (value >> 8) + 128;
        break;
      case AV_SAMPLE_FMT_S16:
        place<int16_t>(i) = value;
        break;
      case AV_SAMPLE_FMT_S32:
        place<int32_t>(i) = value * 65536;
        break;
      default:
        place<float>(i) = value * 0x1p-15f;
    }
  }

  AVCodecContext* context_;
  AVFrame* frame_;
  AVPacket* packet_;
};

inline CodedSound library_encode(const char* encoder, const Sound& sound, int sample_rate, int channels,
                                 const std::string& options) {
  return LibraryCodec(avcodec_find_encoder_by_name(encoder), sample_rate, channels, options, {}).encode(sound);
}

// In decibels, for sound that comes `delay` samples later.
inline double signal_to_noise(const Sound& sound, const Sound& decoded, int channels, int delay) {
  double signal = 0, noise = 0;
  for (size_t i = delay * channels; i < decoded.size(); ++i) {
    const int expected = sound[i - delay * channels], difference = decoded[i] - expected;
    signal += expected * expected;
    noise += difference * difference;
  }
  return 10 * log10(signal / noise);
}

struct SoundFormat {
  uint32_t codec_id;
  int sample_rate, channels, bit_rate = 0;

  void describe(CodecContext& context) const {
    context.codec_id = codec_id;
    context.sample_rate = sample_rate;
    context.channels = channels;
    context.bit_rate = bit_rate;
  }
};

// One of our decoders and the library's, with the same packets.
template <typename Codec>
struct BothDecoders {
  BothDecoders(const SoundFormat& format, const char* library_name, const Bytes& extradata = {}, int block_align = 0)
      : library(avcodec_find_decoder_by_name(library_name), format.sample_rate, format.channels,
                "flags2=skip_manual:b=" + std::to_string(format.bit_rate), extradata, block_align) {
    format.describe(context);
    context.block_align = block_align;
    if (!extradata.empty()) context.set_extradata(extradata.data(), extradata.size());
    EXPECT_TRUE(bind_codec<Codec>(context));
  }

  void decode(const Bytes& packet) {
    EXPECT_EQ(avcodec_decode_frame(context, *make_packet(packet.data(), packet.size())), int(packet.size()));
    append(sound, output_of(context));
    append(expected, library.decode(packet));
  }

  // In decibels. The library leaves out what some decoders make of their first packets.
  double accuracy(int packets_left_out = 0) const {
    const size_t start = packets_left_out * output_of(context).size();
    EXPECT_EQ(sound.size(), expected.size() + start);
    if (sound.size() != expected.size() + start) return 0;
    return signal_to_noise(expected, Sound(sound.begin() + start, sound.end()), 1, 0);
  }

  CodecContext context;
  LibraryCodec library;
  Sound sound, expected;
};

// Encodes samples with our encoder. What does not fill a frame is left out; nothing when the encoder fails.
inline std::vector<Bytes> encode(CodecContext& context, Sound sound) {
  const int samples = context.frame_size * context.channels;
  std::vector<Bytes> frames;
  for (size_t start = 0; start + samples <= sound.size(); start += samples) {
    context.out_data[0] = reinterpret_cast<uint8_t*>(&sound[start]);
    context.out_linesize = samples * sizeof(int16_t);
    Bytes frame(4096);
    const int size = context.encoder->codec_frame(frame.data(), frame.size());
    if (size < 0) return {};
    frame.resize(size);
    frames.push_back(frame);
  }
  return frames;
}

// What the library makes of frames that must be without a fault: it stops at the first that isn't.
inline Sound decode_strictly(const CodecContext& context, const char* decoder, const std::vector<Bytes>& frames) {
  LibraryCodec library(avcodec_find_decoder_by_name(decoder), context.sample_rate, context.channels,
                       "err_detect=crccheck+bitstream+buffer+explode", {});
  Sound sound;
  for (const Bytes& frame : frames) {
    const Sound part = library.decode(frame);
    if (part.empty()) break;
    append(sound, part);
  }
  return sound;
}

// For tests that write frames of their own, bit by bit.
class BitWriter {
 protected:
  void put(uint32_t value, int count) {
    while (--count >= 0) bits_.push_back(value >> count & 1);
  }
  void put(const VLCEncoder& codes, int symbol) { put(codes[symbol] >> 5, codes[symbol] & 31); }

  // The first bytes, of which all bits must be there.
  Bytes bytes(int size) const {
    Bytes bytes(size);
    for (int i = 0; i < 8 * size; ++i) bytes[i / 8] |= bits_[i] << (7 - i % 8);
    return bytes;
  }

  std::vector<bool> bits_;
};

// How many packets the tests damage. Use 10000 once in the sanitizer build after changes of a decoder.
constexpr int kDamagedPackets = 300;

// Decodes packets with wrong bits, mostly in their first bytes, and without their end. Returns how many gave sound.
inline int decode_damaged(CodecContext& context, const std::vector<Bytes>& packets) {
  std::minstd_rand random;
  int decoded = 0;
  for (int i = 0; i < kDamagedPackets; ++i) {
    Bytes packet = packets[random() % packets.size()];
    for (int changes = random() % 5; changes > 0; --changes) {
      const size_t reach = random() % 2 ? 40 : packet.size();
      packet[random() % std::min(reach, packet.size())] ^= 1 << random() % 8;
    }
    packet.resize(random() % 4 ? packet.size() : random() % packet.size());
    avcodec_decode_frame(context, *make_packet(packet.data(), packet.size()));
    decoded += context.out_linesize > 0;
  }
  return decoded;
}
