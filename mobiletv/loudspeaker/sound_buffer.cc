#include "mobiletv/loudspeaker/sound_buffer.h"

#include <string.h>

#include <algorithm>
#include <bit>

#include "mobiletv/base/debug_log.h"

int sound_port_poll(SoundPort& port, SoundStream& stream) {
  for (;;) {
    const int out = port.lock_out();
    if (out > 0) {
      memset(port.buffer, 0, out);
      stream.get_frame(port.buffer, out);
      if (port.unlock_out() != 0) return 0;
    }
    const int in = port.lock_in();
    if (in > 0) {
      stream.put_frame(port.buffer, in);
      if (port.unlock_in() != 0) return 0;
    }
    if (out <= 0 && in <= 0) return 0;
  }
}

ObjectPtr<SoundBuffer> SoundBuffer::create(int channels, int sample_rate) {
  constexpr int kHighestRate = 1000000;  // some containers give any number
  if (channels < 1 || channels > 2 || sample_rate < 1 || sample_rate > kHighestRate) return nullptr;
  debug_log << "create sound buffer, channels = " << channels << " sample rate = " << sample_rate << "\r\n";
  // More than 20 ms.
  const int period_frames = std::max(2u, 1u << std::bit_width(static_cast<unsigned>(sample_rate / 50)));

  ObjectPtr<SoundBuffer> buffer(new SoundBuffer);
  buffer->channels = channels;
  buffer->sample_rate = sample_rate;
  buffer->period_bytes = period_frames * buffer->frame_bytes();
  buffer->port = sound_port_new(channels, sample_rate, buffer->period_bytes, kSampleBytes);
  if (!buffer->port) {
    debug_log << "sound buffer create failed\r\n";
    return nullptr;
  }
  const int capacity = buffer->bytes_of(kLength);
  buffer->ring.reset(capacity);
  buffer->ring.put_bytes(nullptr, capacity);  // the silence that set_fill may put before the first block
  buffer->ring.set_fill(0);
  return buffer;
}

int SoundBuffer::get_frame(uint8_t* data, int bytes) { return ring.get_bytes(data, bytes); }

void SoundBuffer::set_fill(int bytes) { ring.set_fill(std::max(bytes, 0)); }
