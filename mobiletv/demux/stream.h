#pragma once

#include <stdint.h>

#include "mobiletv/audio/sound_buffer.h"
#include "mobiletv/video/codec_context.h"
#include "mobiletv/video/h264_stream.h"
#include "mobiletv/video/packet.h"

struct FormatContext;

// The closed captions of MPEG-2 pictures, which wait here until they can go out in the order of display.
struct CaptionSlots {
  static constexpr int kSlots = 21;
  struct Slot {
    int count = 0;
    uint8_t triples[31 * 3 + 1];
  };
  int temporal_reference = 0;
  int base_reference = -1;
  Slot slots[kSlots];
};

// How a stream's packets become frames with times.
struct StreamParseState {
  bool initialised = false;
  FrameEndParser parse = nullptr;
  PacketPtr buffer;              // bytes that are no whole frame yet
  int64_t buffer_pts = NO_TIME;  // the time of the next frame to be cut
  int frame_count = 0;           // since base_pts
  int64_t base_pts = NO_TIME;
  int64_t ref_pts = NO_TIME;  // held back from the last reference picture
  int frame_duration_us = 0;  // measured; 0: not yet
  uint32_t errors_since_key = 0;
  H264Parameters h264;
  PoolPtr<uint8_t> sequence_sets[32];  // raw, without start codes
  PoolPtr<uint8_t> picture_sets[256];
  int sequence_sizes[32] = {};
  int picture_sizes[256] = {};
  CaptionSlots captions;
};

// An elementary stream of a source: how it is decoded, what waits to be decoded, and what the player notes about it.
struct FFAVStream : CodecContext {
  FormatContext* format = nullptr;
  int stream_index = 0;
  uint32_t id = 0;        // the container's own: PID, stream id, track number
  uint32_t language = 0;  // ISO 639, the first letter lowest

  // ---- The packet layer
  bool cut_frames = false;       // packets are not whole frames
  bool classify_frames = false;  // find out about key frames, B pictures and fields
  StreamParseState parse_state;
  PacketList queue;    // frames that wait to be decoded
  PacketList history;  // frames decoded last; history_keep of them stay
  int history_keep = 0;

  // ---- The player
  bool active = false;        // the one stream of its type that plays
  bool synchronised = false;  // with the video, in this second
  int shown_pictures = 0;     // since the last flush
  int64_t silenced_bytes = 0;
  ObjectPtr<SoundBuffer> sound_buffer;
};

// Forgets everything queued and decoded: after a jump, or when the source stops.
void stream_flush(FFAVStream& stream);

// Takes a raw packet of the stream and queues the frames that are complete with it.
void parse_pkt(FFAVStream& stream, PacketPtr packet);
// Takes one whole frame: finds its kind and time, and queues it.
void buffer_pkt(FFAVStream& stream, PacketPtr frame);
// At the end of the source: what is left in the stream's buffer is its last frame.
void flush_parser(FFAVStream& stream);

// The frame to decode next among all streams, or null when more must be read first. Sound may be ahead of pictures by
// `audio_lead` milliseconds. With `force` frames come out even if a kind of stream has nothing queued.
PacketPtr extract_next_pkt(FormatContext& format, bool force, int audio_lead);
