#include "mobiletv/audio/sound_buffer.h"

#include <algorithm>
#include <bit>

#include "mobiletv/base/debug_log.h"

ObjectPtr<SoundBuffer> SoundBuffer::create(int channels, int sample_rate) {
  constexpr int kHighestRate = 1000000;  // some containers give any number
  if (channels < 1 || channels > 2 || sample_rate < 1 || sample_rate > kHighestRate) return nullptr;
  debug_log << "create sound buffer, channels = " << channels << " sample rate = " << sample_rate << "\r\n";
  constexpr int kSampleBytes = 2;
  const int frame_bytes = channels * kSampleBytes;
  // More than 20 ms.
  const int period_frames = std::max(2u, 1u << std::bit_width(static_cast<unsigned>(sample_rate / 50)));

  ObjectPtr<SoundBuffer> buffer(new SoundBuffer);
  buffer->channels = channels;
  buffer->sample_rate = sample_rate;
  buffer->period_bytes = period_frames * frame_bytes;
  buffer->port = sound_port_new(channels, sample_rate, buffer->period_bytes, kSampleBytes);
  if (!buffer->port) {
    debug_log << "sound buffer create failed\r\n";
    return nullptr;
  }
  const int capacity = sample_rate * 2 * frame_bytes;
  buffer->ring.reset(capacity);
  buffer->ring.put_bytes(nullptr, capacity);  // the silence that set_fill may put before the first block
  buffer->ring.set_fill(0);
  return buffer;
}

int SoundBuffer::get_frame(uint8_t* data, int bytes) { return ring.get_bytes(data, bytes); }

void SoundBuffer::set_fill(int bytes) { ring.set_fill(std::max(bytes, 0)); }
