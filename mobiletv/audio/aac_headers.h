#pragma once

#include <stdint.h>

#include "mobiletv/base/bit_stream.h"
#include "mobiletv/codec_base/codec_context.h"

// What precedes the sound of AAC frames and says how it is coded.
//
//   raw    nothing; the stream's extradata is an AudioSpecificConfig
//   ADTS   sync word FFF (12 bits), ID 1, layer 2 (0), no CRC 1, profile 2, rate index 4, private 1, channel
//          configuration 3, 4 flags, frame length 13 with this header, buffer fullness 11, blocks less one 2; CRC 16
//   LATM   sync word 2B7 (11 bits), length of the rest 13; the mux configuration, unless it is the last one's; the
//          length of the sound in bytes, as a sum that ends with a byte below 255

// The context's need_parsing.
enum AacFraming { AAC_RAW, AAC_ADTS, AAC_LATM };

// Whether a frame with an ADTS header may begin with these 16 bits.
constexpr bool aac_begins_adts(int bits) { return (bits & 0xFFF6) == 0xFFF0; }

// The index of a rate that AAC has, 0 for 96000 to 12 for 7350, or -1.
int aac_sampling_index(int sample_rate);

// These read what they are named for and set the context's aac_object_type, sample_rate and channels. False when it is
// damaged or of a kind that can't be decoded.
bool aac_read_audio_config(CodecContext& context, BitInStream& bits);
bool aac_read_adts_header(CodecContext& context, BitInStream& bits);
bool aac_read_latm_header(CodecContext& context, BitInStream& bits);

// A program_config_element after its tag. Bytes are aligned to the bit `start`. What comes before it, in the header,
// tells the same and more.
void aac_skip_pce(BitInStream& bits, int start);

// Moves to the next bit that lies a multiple of 8 behind `start`.
void aac_align(BitInStream& bits, int start);

// A FrameEndParser for ADTS and LATM. Sets need_parsing.
const uint8_t* aac_find_frame_end(CodecContext& context, const uint8_t* start, const uint8_t* end,
                                  const uint8_t** substitute);
