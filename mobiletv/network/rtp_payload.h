#pragma once

#include <stdint.h>

#include "mobiletv/codec_base/packet.h"

// What RTP packets carry behind their header, for the codecs that have rules of their own.
//
//   H.264 (RFC 6184)   the low 5 bits of the first byte say what follows
//     1 to 23          one NAL unit, which begins with this byte
//     24 (STAP-A)      several: a length of 16 bits, then the unit
//     28 (FU-A)        a part of a unit: a second byte with a start bit (80) and the unit's type; then the bytes
//   JPEG (RFC 2435)    a byte; the place in the picture's data (24 bits); kind, quality, width / 8 and height / 8
//     kinds from 64    a restart interval (16 bits), two bytes
//     quality from 128 at place 0: two bytes, a length (16 bits), quantisers
//     any              entropy-coded data
//   AAC (RFC 3640)     the length in bits of the headers (16 bits); the headers; raw frames, one after the other
//   AAC (RFC 3016)     the length of a raw frame, as a sum that ends with a byte below 255; the frame; more of them

// Appends the payload's NAL units with start codes, so that the packets of a stream make up a byte stream (Annex B).
// Gives the packet back, a new one if there was none; null when there was none and nothing is of use.
PacketPtr rtp_parse_h264(PacketPtr packet, const uint8_t* data, const uint8_t* end);

// Appends a unit that consists of a header and `size` bytes.
PacketPtr append_nal(PacketPtr packet, uint8_t header, const uint8_t* data, int size);

// Appends a part of a JPEG picture, which gets the headers that it is sent without. Null while its start is missing.
PacketPtr rtp_parse_jpeg(PacketPtr picture, const uint8_t* data, const uint8_t* end);

// Appends bytes to a packet, or to a new one.
PacketPtr append_payload(PacketPtr packet, const uint8_t* data, int size);

// Add the sound of a payload to the list. The time belongs to the first frame.
using RtpSoundParser = void (*)(PacketList& packets, int stream_index, int64_t time, const uint8_t* data,
                                const uint8_t* end);
void rtp_parse_aac(PacketList& packets, int stream_index, int64_t time, const uint8_t* data, const uint8_t* end);
void rtp_parse_latm(PacketList& packets, int stream_index, int64_t time, const uint8_t* data, const uint8_t* end);
