#include "mobiletv/demux/media_testing.h"

namespace {

TEST(SegaFilmDemuxerTest, ReadsFilms) {
  const std::string film = "-f lavfi -i testsrc2=size=64x48:rate=25:duration=0.4 -f lavfi -i sine=duration=0.4 -ac 2 ";
  for (const std::string codec : {"pcm_s16be_planar", "pcm_s8_planar"}) {
    const std::string file = make_clip(codec + ".cpk", film + "-c:v cinepak -pix_fmt rgb24 -f film_cpk -c:a " + codec);
    expect_same_packets(file, codec == "pcm_s8_planar" ? "-c:v copy -c:a pcm_s8" : "-c:v copy -c:a pcm_s16be");
    EXPECT_EQ(OpenMedia(file).demuxer->streams[0]->codec_id, uint32_t{CODEC_CINEPAK});
  }
}

}  // namespace
