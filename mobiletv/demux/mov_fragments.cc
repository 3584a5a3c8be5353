// Fragments of MP4 films: their samples go into the index as they are read.

#include <algorithm>
#include <utility>

#include "mobiletv/demux/mov_header.h"

MovTrack* MovHeader::find_track(uint32_t id) {
  MovTrack* const track =
      std::find_if(tracks.begin(), tracks.end(), [id](const MovTrack& track) { return track.id == id; });
  return track == tracks.end() ? nullptr : track;
}

int MovHeader::mov_read_trex(MovTrack&, uint32_t, int64_t) {
  input_.get_be32();  // version and flags
  MovTrack* const track = find_track(input_.get_be32());
  input_.get_be32();  // format
  if (track) track->usual_sample = {input_.get_be32(), input_.get_be32(), input_.get_be32()};
  return 0;
}

int MovHeader::mov_read_moof(MovTrack& scratch, uint32_t type, int64_t size) {
  constexpr int kHeaderSize = 8;
  fragment_ = data_ = input_.position() - kHeaderSize;
  // Nobody says how many samples come. An index that grew from a small block wouldn't find the largest ones free.
  demuxer_.index.reserve(1 << 17);
  return mov_read_default(scratch, type, size);
}

int MovHeader::mov_read_traf(MovTrack&, uint32_t type, int64_t size) {
  const int64_t start = input_.position();
  input_.skip(12);  // the first atom says which track it is
  MovTrack* const track = find_track(input_.get_be32());
  input_.seek(start);
  const bool plays = track && track->time_scale && track->stream->codec_type != CODEC_TYPE_NONE;
  return plays ? mov_read_default(*track, type, size) : 0;
}

int MovHeader::mov_read_tfhd(MovTrack& track, uint32_t, int64_t) {
  enum { kBase = 1, kFormat = 2, kDuration = 8, kSize = 0x10, kFlags = 0x20, kFromFragment = 0x20000 };
  const uint32_t fields = input_.get_be32();
  input_.get_be32();  // number of the track
  data_base_ = fields & kBase ? input_.get_be64() : fields & kFromFragment ? fragment_ : data_;
  data_ = data_base_;
  if (fields & kFormat) input_.get_be32();
  usual_sample_ = track.usual_sample;
  if (fields & kDuration) usual_sample_.duration = input_.get_be32();
  if (fields & kSize) usual_sample_.size = input_.get_be32();
  if (fields & kFlags) usual_sample_.flags = input_.get_be32();
  return 0;
}

// Recordings of a broadcast count from when that began.
int MovHeader::mov_read_tfdt(MovTrack& track, uint32_t, int64_t) {
  const bool is_long = input_.get_be32() >> 24 == 1;
  track.fragments_end = is_long ? input_.get_be64() : input_.get_be32();
  const auto has_samples = [](const MovTrack& track) { return track.samples > 0; };
  if (!std::exchange(has_fragments_, true) && std::none_of(tracks.begin(), tracks.end(), has_samples)) {
    const int64_t begin = track.milliseconds(track.fragments_end);
    for (MovTrack& each : tracks) each.start -= begin;
  }
  return 0;
}

int MovHeader::mov_read_trun(MovTrack& track, uint32_t, int64_t) {
  enum { kPlace = 1, kFirstFlags = 4, kDuration = 0x100, kSize = 0x200, kFlags = 0x400, kDelay = 0x800 };
  constexpr uint32_t kNoKeyFrame = 0x10000;
  if (!track.stream->format) return 0;  // stands outside of any track
  const uint32_t fields = input_.get_be32(), count = input_.get_be32();
  if (fields & kPlace) data_ = data_base_ + int32_t(input_.get_be32());
  const uint32_t first_flags = fields & kFirstFlags ? input_.get_be32() : usual_sample_.flags;
  int64_t end = 0;
  for (uint32_t i = 0; i < count && !input_.ended() && demuxer_.index.count() < kMostIndexEntries; ++i) {
    const uint32_t duration = fields & kDuration ? input_.get_be32() : usual_sample_.duration;
    const uint32_t size = fields & kSize ? input_.get_be32() : usual_sample_.size;
    const uint32_t flags = fields & kFlags ? input_.get_be32() : i == 0 ? first_flags : usual_sample_.flags;
    const int32_t delay = fields & kDelay ? input_.get_be32() : 0;
    AVIndexEntry2* const entry = demuxer_.index.append(track.index_entry(data_, size, track.fragments_end, delay));
    if (!(flags & kNoKeyFrame)) entry->flags = PACKET_KEY;
    data_ += size;
    track.fragments_end += duration;
    end = std::max(end, track.fragments_end + delay);
  }
  demuxer_.duration = std::max(demuxer_.duration, track.milliseconds(end) + track.start);
  return 0;
}
