#include "mobiletv/demux/mp3_demuxer.h"

#include <algorithm>

#include "mobiletv/audio/mpa_header.h"
#include "mobiletv/base/big_endian.h"
#include "mobiletv/demux/id3.h"

namespace {

int samples_of(const MpaHeader& frame) {
  if (frame.layer == 1) return 384;
  return frame.layer == 3 && frame.lsf ? 576 : 1152;
}

}  // namespace

int Mp3Demuxer::probe(Stringr, const uint8_t* head, int size) {
  constexpr int kOldTagSize = 128;
  MpaHeader header;
  bool is_mp3 = size >= MpaHeader::kSize && mpa_decode_header(&header, get_be32(head));
  if (input->size() > kOldTagSize) {
    input->seek(input->size() - kOldTagSize);
    is_mp3 |= id3v1_parse(*input, &metadata) == 0;
    input->seek(0);
  }
  const int64_t tag_end = id3v2_parse(*input, &metadata);
  if (tag_end < 0 && !is_mp3) return -1;

  data_start = std::max<int64_t>(tag_end, 0);
  FFAVStream& stream = *av_new_stream();
  stream.codec_type = CODEC_TYPE_AUDIO;
  stream.codec_id = CODEC_MP3;
  load_index_entries();
  return index.count() > 0 ? 0 : -1;  // files of other kinds may have the same tags
}

void Mp3Demuxer::load_index_entries() {
  int64_t samples = 0;
  input->seek(data_start);
  while (index.count() < kMostIndexEntries) {
    AVIndexEntry2 entry;
    entry.position = input->position();
    MpaHeader header;
    for (uint32_t word = input->get_be32(); !mpa_decode_header(&header, word); word = word << 8 | input->get_byte()) {
      if (input->ended()) return;
      ++entry.position;
    }
    if (input->ended()) return;
    entry.flags = PACKET_KEY;
    entry.size = std::min<int64_t>(header.frame_size, input->size() - entry.position);
    entry.timestamp = muldiv_round(samples, 1000, header.sample_rate);
    index.append(entry);
    samples += samples_of(header);
    duration = muldiv_round(samples, 1000, header.sample_rate);
    input->seek(entry.position + header.frame_size);
  }
}
