#pragma once

#include <stdint.h>
#include <string.h>

// ASF files, as reader and muxer see them. All is little endian.
//
// A file is a row of objects:
//
//   GUID               which kind it is, 16 bytes
//   size               of the whole object, 64 bits
//   body
//
//   header             number of the objects in it (32 bits), 2 bytes; objects:
//     file properties  length, time to load ahead, size of the data packets
//     stream properties
//                      number, codec (wav_header.h or bmp_header.h)
//     content descriptions
//                      texts
//   data               file id, number of packets (64 bits), 2 bytes; packets, all of one size
//
// A data packet:
//
//   82 00 00           error correction
//   length flags       bit 0 several payloads, 1-2 width of the sequence, 3-4 of the padding, 5-6 of the packet's
//   length property flags     widths in payloads: bits 0-1 replicated data, 2-3 offset, 4-5 object number, 6-7 stream
//   number length, sequence, padding
//                      of these widths: 0 left out, 1 a byte, 2 16 bits, 3 32 bits
//   send time          32 bits, milliseconds
//   duration           16 bits
//   payload count      if there are several: 6 bits, and the width of their sizes
//   payloads
//   padding
//
// A payload is a piece of a frame, which is called a media object here:
//
//   stream number      7 bits; bit 7 key frame
//   object number, offset in the object
//   replicated data    its size; then the object's size and time, 32 bits each, and whatever else
//   size               if there are several payloads
//   data
//
// With a single byte of replicated data, the offset is a time and the payload holds several small frames, each behind a
// byte for its size. The byte is the time from one to the next.

// Written as usual: "75B22630-668E-11CF-A6D9-00AA0062CE6C".
struct AsfGuid {
  static constexpr int kSize = 16;
  uint8_t bytes[kSize] = {};

  constexpr AsfGuid() = default;
  consteval AsfGuid(const char (&text)[37]) {
    // The first three numbers are stored with the lowest byte first.
    constexpr int kPlaces[kSize] = {6, 4, 2, 0, 11, 9, 16, 14, 19, 21, 24, 26, 28, 30, 32, 34};
    for (int i = 0; i < kSize; ++i) bytes[i] = digit(text[kPlaces[i]]) << 4 | digit(text[kPlaces[i] + 1]);
  }
  bool operator==(const AsfGuid& other) const { return memcmp(bytes, other.bytes, kSize) == 0; }

 private:
  static constexpr int digit(char letter) { return letter <= '9' ? letter - '0' : letter - 'A' + 10; }
};

namespace asf {

constexpr int kObjectHeader = AsfGuid::kSize + 8;

constexpr AsfGuid asf_header = "75B22630-668E-11CF-A6D9-00AA0062CE6C";
constexpr AsfGuid file_header = "8CABDCA1-A947-11CF-8EE4-00C00C205365";
constexpr AsfGuid stream_header = "B7DC0791-A9B7-11CF-8EE6-00C00C205365";
constexpr AsfGuid comment_header = "75B22633-668E-11CF-A6D9-00AA0062CE6C";
constexpr AsfGuid extended_content_header = "D2D0A440-E307-11D2-97F0-00A0C95EA850";
constexpr AsfGuid header_extension = "5FBF03B5-A92E-11CF-8EE3-00C00C205365";
constexpr AsfGuid data_header = "75B22636-668E-11CF-A6D9-00AA0062CE6C";

// What a stream is.
constexpr AsfGuid audio_stream = "F8699E40-5B4D-11CF-A8FD-00805F5C442B";
constexpr AsfGuid video_stream = "BC19EFC0-5B4D-11CF-A8FD-00805F5C442B";
constexpr AsfGuid ext_embed_stream_header = "3AFB65E2-47EF-40F2-AC2C-70A90D71D343";  // another GUID tells
constexpr AsfGuid ext_audio_stream = "31178C9D-03E1-4528-B582-3DF9DB22F503";

// How lost sound is hidden (error concealment).
constexpr AsfGuid audio_spread = "BFC3CD50-618F-11CF-8BB2-00AA00B4E220";
constexpr AsfGuid no_concealment = "20FB5700-5B55-11CF-A8FD-00805F5C442B";

constexpr AsfGuid extension_reserved = "ABD3D211-A9BA-11CF-8EE6-00C00C205365";

}  // namespace asf
