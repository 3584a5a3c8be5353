#include "mobiletv/demux/media_testing.h"

namespace {

TEST(AsfDemuxerTest, ReadsFilms) {
  const std::string film = "-f lavfi -i testsrc2=size=160x120:rate=25:duration=4 -f lavfi -i sine=duration=4 ";
  const std::string file =
      make_clip("film.wmv", film + "-c:v wmv2 -b:v 1M -c:a wmav2 -metadata title=Film -metadata WM/TrackNumber=7");
  expect_same_packets(file);
  const OpenMedia media(file);
  EXPECT_EQ(media.demuxer->streams[0]->codec_id, uint32_t{CODEC_WMV2});
  EXPECT_EQ(media.demuxer->streams[1]->codec_id, uint32_t{CODEC_WMA2});
  EXPECT_NEAR(media.demuxer->duration, 4000, 100);
  EXPECT_EQ(media.demuxer->next_packet()->pts, 0);
  EXPECT_TRUE(*media.demuxer->metadata.find(u"title"_s) == u"Film"_s);
  EXPECT_TRUE(*media.demuxer->metadata.find(u"track"_s) == u"7"_s);
}

}  // namespace
