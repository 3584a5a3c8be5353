#include "mobiletv/demux/wav_demuxer.h"

#include <algorithm>

#include "mobiletv/codec_base/codec_tags.h"
#include "mobiletv/demux/riff.h"
#include "mobiletv/demux/wav_header.h"

int WavDemuxer::probe(Stringr, const uint8_t*, int) {
  RiffChunk chunk;
  if (read_riff_kind(*input) != fourcc("WAVE") || !find_riff_chunk(*input, fourcc("fmt "), &chunk)) return -1;
  FFAVStream& stream = *av_new_stream();
  get_wav_header(*input, stream, std::min<uint32_t>(chunk.size, INT32_MAX));
  block_size_ = stream.block_align;
  if (block_size_ == 0) return -1;
  // The byte rate of the header serves where blocks are more than the samples of one moment.
  const bool is_plain = block_size_ == stream.channels * (stream.bits_per_coded_sample / 8);
  byte_rate_ = is_plain ? int64_t{block_size_} * stream.sample_rate : stream.bit_rate / 8;

  const int64_t format_end = chunk.end;
  input->seek(format_end);
  const uint32_t samples = byte_rate_ == 0 && find_riff_chunk(*input, fourcc("fact"), &chunk) ? input->get_le32() : 0;
  input->seek(format_end);
  if (!find_riff_chunk(*input, fourcc("data"), &chunk)) return -1;
  data_start = chunk.start;
  // Whoever wrote the file as a stream didn't know the size. Behind the data there may be texts.
  data_end_ = chunk.size ? std::min(chunk.start + chunk.size, input->size()) : input->size();
  if (samples > 0) byte_rate_ = muldiv_round(data_end_ - data_start, stream.sample_rate, samples);
  duration = muldiv_round(data_end_ - data_start, 1000, byte_rate_);
  return 0;
}

PacketPtr WavDemuxer::read_packet() {
  constexpr int kBlocks = 1024, kLargestPacket = 1 << 16;
  const int64_t skipped = std::max<int64_t>(0, input->position() - data_start);
  const int64_t offset = (skipped + block_size_ - 1) / block_size_ * block_size_;
  input->seek(data_start + offset);
  const int64_t size = std::clamp(kLargestPacket / block_size_, 1, kBlocks) * block_size_;
  PacketPtr packet = read_bytes(*input, std::min(size, data_end_ - input->position()));
  if (packet) packet->pts = muldiv_round(offset, 1000, byte_rate_);
  return packet;
}
