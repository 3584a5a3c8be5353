#include "mobiletv/demux/riff.h"

#include "mobiletv/codec_base/codec_tags.h"

uint32_t read_riff_kind(ByteInStream& input) {
  if (input.get_le32() != fourcc("RIFF")) return 0;
  input.get_le32();
  return input.get_le32();
}

bool read_riff_chunk(ByteInStream& input, RiffChunk* chunk) {
  chunk->type = input.get_le32();
  chunk->size = input.get_le32();
  chunk->start = input.position();
  chunk->end = chunk->start + chunk->size + chunk->size % 2;
  return !input.ended();
}

bool find_riff_chunk(ByteInStream& input, uint32_t type, RiffChunk* chunk) {
  while (read_riff_chunk(input, chunk)) {
    if (chunk->type == type) return true;
    input.seek(chunk->end);
  }
  return false;
}
