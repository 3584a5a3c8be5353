#include "mobiletv/demux/media_testing.h"

namespace {

const std::string kFilm = "-f lavfi -i testsrc2=size=160x120:rate=25:duration=2 -f lavfi -i sine=duration=1 ";

TEST(AviDemuxerTest, ReadsFilmsAndSoundAlone) {
  struct Case {
    std::string name, codecs;
    uint32_t codec_ids[2];
    int64_t duration;
  };
  for (const Case& c :
       {Case{"layer3", "-c:v mjpeg -c:a libmp3lame", {CODEC_JPEG, CODEC_MP3}, 2000},
        {"plain", "-c:v rawvideo -pix_fmt bgr24 -c:a pcm_s16le", {CODEC_RAW_DIB, CODEC_PCM_S16LE}, 2000},
        {"sound", "-vn -c:a libmp3lame", {CODEC_MP3}, 1000},
        {"plain_sound", "-vn -c:a pcm_u8", {CODEC_PCM_U8}, 1000}}) {
    const std::string file = make_clip(c.name + ".avi", kFilm + c.codecs);
    expect_same_packets(file);
    const OpenMedia media(file);
    for (const FFAVStream* stream : media.demuxer->streams) {
      EXPECT_EQ(stream->codec_id, c.codec_ids[stream->stream_index]) << c.name;
    }
    EXPECT_NEAR(media.demuxer->duration, c.duration, 60) << c.name;
  }
}

TEST(AviDemuxerTest, TakesOffsetsFromTheStartOfTheFile) {
  std::string file = read_file(make_clip("plain_sound.avi", kFilm + "-vn -c:a pcm_u8"));
  const size_t movi = file.find("movi"), index = file.find("idx1");
  for (size_t entry = index + 8; entry + 16 <= file.size(); entry += 16) {
    uint32_t offset;
    memcpy(&offset, &file[entry + 8], 4);
    offset += movi;
    memcpy(&file[entry + 8], &offset, 4);
  }
  expect_same_packets(write_file("absolute.avi", file));
}

}  // namespace
