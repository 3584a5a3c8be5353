#pragma once

#include <stdint.h>

#include "mobiletv/base/bit_stream.h"
#include "mobiletv/video/codec_context.h"

// What the packet layer needs to know of H.264 streams.

// A FrameEndParser: cuts before the first unit of the next picture.
const uint8_t* h264_find_frame_end(CodecContext& context, const uint8_t* start, const uint8_t* end,
                                   const uint8_t** substitute);

// Replaces the parameter record of an MP4 file in the context's extradata by the same parameter sets with start codes.
// Ends at the first set that doesn't fit into the record.
void extradata_avc_to_h264(CodecContext& context);

// Reads one scaling list of 16 or 64 factors, in raster order: the fallback when the stream has none, the default when
// it asks for that.
void decode_scaling_list(BitInStream& bits, uint8_t* factors, int count, const uint8_t* default_list,
                         const uint8_t* fallback);

// Reads over the parameters of the hypothetical reference decoder.
void decode_hrd_parameters(BitInStream& bits);
