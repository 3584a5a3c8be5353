#pragma once

#include "mobiletv/demux/demuxer.h"

// For readers of picture files that decode the pictures themselves.

// Makes the source's one stream: raw pictures of this kind. Null when they are larger than the player can show.
FFAVStream* add_picture_stream(FormatContext& format, int64_t width, int64_t height, PixelFormat2 pixels);

// Black pictures of the stream's kind, to be filled: rows of picture_row_size bytes.
PacketPtr new_picture(const FFAVStream& stream, int64_t time);
int picture_row_size(const FFAVStream& stream);

constexpr int kPictureTime = 1000;  // how long each is shown, in milliseconds
