// Films as the player plays them: reader, packet layer and decoders together.

#include "mobiletv/codec_base/codec_testing.h"
#include "mobiletv/demux/media_testing.h"

namespace {

struct PlayedFilm {
  std::vector<int64_t> pictures;  // their times
  int64_t sound_start = NO_TIME;
  int64_t sound_length = 0;  // in milliseconds
  int64_t drift = 0;         // the most that a packet's time differs from the end of the sound before
};

void play_frame(FFAVStream& stream, int64_t* samples, PlayedFilm* film) {
  if (decode_next(stream) <= 0) return;
  if (stream.codec_type == CODEC_TYPE_VIDEO) film->pictures.push_back(stream.out_pts);
  if (stream.codec_type != CODEC_TYPE_AUDIO) return;
  const int64_t time = stream.decoded->pts;
  if (film->sound_start == NO_TIME) film->sound_start = time;
  if (time != NO_TIME) {
    film->drift = std::max<int64_t>(film->drift, llabs(time - film->sound_start - film->sound_length));
  }
  *samples += stream.out_linesize / 2 / stream.out_channels;
  film->sound_length = muldiv_round(*samples, 1000, stream.out_sample_rate);
}

PlayedFilm play(FFAVDemuxer& demuxer) {
  PlayedFilm film;
  int64_t samples = 0;
  while (true) {
    if (FFAVStream* const stream = next_stream(demuxer, demuxer.ended, 1000)) {
      play_frame(*stream, &samples, &film);
    } else if (PacketPtr packet = demuxer.next_packet()) {
      demuxer.queue_packet(std::move(packet));
    } else if (!demuxer.ended) {
      demuxer.finish_reading();
    } else {
      return film;
    }
  }
}

// All pictures and all sound come out, at their times. The first three pictures may be off: until then the order of
// the packets isn't known.
TEST(FilmsTest, PicturesAndSoundGoTogether) {
  constexpr int kPictures = 50, kPictureTime = 40, kLength = 2000, kTolerance = 40;
  struct Case {
    std::string name, codecs;
    bool has_sound = true;
  };
  for (const Case& c : {Case{"h264.mp4", "-c:v libx264 -bf 2 -c:a aac"},
                        {"h264.mkv", "-c:v libx264 -bf 2 -c:a flac"},
                        {"h264.avi", "-c:v libx264 -bf 2 -c:a libmp3lame"},
                        {"wmv2.asf", "-c:v wmv2 -c:a libmp3lame"},
                        {"mpeg2.vob", "-c:v mpeg2video -bf 2 -c:a ac3"},
                        {"mpeg4.ts", "-c:v mpeg4 -c:a mp2"},
                        {"aac.m2ts", "-c:v mpeg2video -bf 2 -c:a aac"},  // of unknown type, says its map
                        {"dts.m2ts", "-c:v mpeg2video -bf 2 -c:a dca -strict -2"},
                        {"plain.m2v", "-an -c:v mpeg2video -bf 2", false},
                        {"plain.h264", "-an -c:v libx264 -bf 2", false}}) {
    SCOPED_TRACE(c.name);
    const OpenMedia media(make_clip(c.name,
                                    "-f lavfi -i testsrc2=size=170x120:rate=25:duration=2 -f lavfi -i "
                                    "sine=duration=2:sample_rate=48000 " +
                                        c.codecs));
    ASSERT_TRUE(media.demuxer);
    const PlayedFilm film = play(*media.demuxer);
    ASSERT_EQ(film.pictures.size(), size_t{kPictures});
    const int64_t start = film.pictures[0];
    for (int i = 3; i < kPictures; ++i) EXPECT_NEAR(film.pictures[i], start + i * kPictureTime, 2) << i;
    if (!c.has_sound) continue;
    EXPECT_NEAR(film.sound_start, start, kTolerance);
    EXPECT_NEAR(film.sound_length, kLength, 2 * kTolerance);
    EXPECT_LE(film.drift, 2);
  }
}

}  // namespace
