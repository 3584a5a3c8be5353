#pragma once

#include "mobiletv/base/strings.h"
#include "mobiletv/codec_base/codec_context.h"

// Writes the picture that the source's decoder put out last as a JPEG file, and makes the directories of its path. 0;
// -1 when the picture can't be encoded; -5 when the file can't be written, and then there is none. The picture is
// encoded first: an older file of that name is lost only for a new one.
int encode_jpg(Stringr path, const CodecContext& source);
