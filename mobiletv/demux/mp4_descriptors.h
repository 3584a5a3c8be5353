#pragma once

#include <stdint.h>

#include "mobiletv/base/pool.h"
#include "mobiletv/base/vector.h"

// What MPEG-4 descriptors say of one elementary stream. MP4 files and some transport streams hold them. A descriptor is
//
//   tag           8 bits
//   size          1 to 4 bytes of 7 bits each; the top bit: more follow
//   body          that many bytes, which may hold further descriptors
struct Mp4EsDescriptor {
  // Which fields the header of the stream's packets has.
  enum Flags : uint8_t {
    kUnitStart = 0x80,
    kUnitEnd = 0x40,
    kRandomAccess = 0x20,
    kPadding = 0x08,
    kTimeStamps = 0x04,
    kIdle = 0x02,
  };

  int es_id = 0;
  int object_type = 0;
  int stream_type = 0;
  PoolPtr<uint8_t> decoder_info;  // the codec's own header
  int decoder_info_size = 0;

  uint8_t flags = 0;
  uint32_t time_stamp_resolution = 0;  // ticks a second
  uint32_t ocr_resolution = 0;
  int time_stamp_length = 0;  // in bits, as all lengths here
  int ocr_length = 0;
  int au_length = 0;
  int instant_bitrate_length = 0;
  int degradation_priority_length = 0;
  int au_sequence_length = 0;
  int packet_sequence_length = 0;

  // Parses the descriptors between start and end into the list, one entry for each stream. `current` is the entry that
  // a descriptor inside of a stream's own belongs to, -1 at the top.
  static void parse_descriptors(Vector<Mp4EsDescriptor>* list, int current, const uint8_t* start, const uint8_t* end);
};
