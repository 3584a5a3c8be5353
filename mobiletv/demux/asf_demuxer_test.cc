#include <time.h>

#include "mobiletv/demux/asf_format.h"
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

// Else each of many small objects could have the rest of the header read.
TEST(AsfDemuxerTest, TextsEndWithTheirObject) {
  constexpr int kHeader = 30, kObjects = 2000;
  const auto object = [](const AsfGuid& guid, const std::string& body) {
    const uint64_t size = asf::kObjectHeader + body.size();
    return std::string(reinterpret_cast<const char*>(guid.bytes), AsfGuid::kSize) +
           std::string(reinterpret_cast<const char*>(&size), sizeof size) + body;
  };
  const std::string film = read_file(make_clip("short.wma", "-f lavfi -i sine=duration=1 -c:a wmav2"));
  for (const AsfGuid& guid : {asf::comment_header, asf::extended_content_header}) {
    std::string objects;
    for (int i = 0; i < kObjects; ++i) objects += object(guid, std::string(10, '\xFF'));
    objects += object({}, std::string(400000, 'x')) + object({}, std::string(400000, 0));
    const std::string path = write_file("texts.wma", std::string(film).insert(kHeader, objects));
    const clock_t start = clock();
    EXPECT_TRUE(OpenMedia(path).demuxer);
    EXPECT_LT(clock() - start, 2 * CLOCKS_PER_SEC);
  }
}

}  // namespace
