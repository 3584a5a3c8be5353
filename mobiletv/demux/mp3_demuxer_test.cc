#include <random>

#include "mobiletv/demux/media_testing.h"

namespace {

const std::string kSound = "-f lavfi -i sine=duration=3 ";

std::string text_of(const FFAVDemuxer& demuxer, Stringr key) {
  const String* const value = demuxer.metadata.find(key);
  return value ? value->utf8().get() : "";
}

TEST(Mp3DemuxerTest, FindsAllFrames) {
  for (const std::string codec : {"libmp3lame -q:a 4 -ar 44100 -write_xing 0",
                                  "libmp3lame -ar 22050 -write_xing 0 -id3v2_version 0", "mp2 -f mp2"}) {
    const std::string file = make_clip(std::to_string(codec.size()) + ".mp3", kSound + "-c:a " + codec);
    expect_same_packets(file);
    std::string places;
    const OpenMedia media(file);
    for (const AVIndexEntry2& entry : media.demuxer->index) places += std::to_string(entry.position) + '\n';
    EXPECT_EQ(places, output_of("ffprobe -v error -of csv=p=0 -show_entries packet=pos " + file));
    EXPECT_NEAR(media.demuxer->duration, 3000, 60);
  }
}

TEST(Mp3DemuxerTest, ReadsTexts) {
  const std::string song = read_file(make_clip("song.mp3", kSound + "-write_xing 0 -id3v2_version 0"));
  const auto frame = [](const std::string& id, const std::string& body) {
    return id + std::string{0, 0, char(body.size() >> 8), char(body.size()), 0, 0} + body;
  };
  const std::string frames = frame("TIT2", std::string("\0caf\xE9", 5)) +                   // Latin-1
                             frame("TPE1", std::string("\1\xFF\xFE\xE9\0\0\0\x41\0", 9)) +  // up to a 0
                             frame("TXXX", std::string("\0TALB\0\xE3\x81\x82", 9)) +        // named by its text
                             frame("TCON", std::string("\0\xC4\xE3\xBA\xC3", 5)) +          // GBK
                             frame("TRCK",
                                   "\x03"
                                   "7") +
                             frame("APIC", std::string(300, '\xFF')) + std::string(50, 0);
  const std::string tag =
      "ID3\3" + std::string{0, 0, 0, 0, char(frames.size() >> 7), char(frames.size() & 127)} + frames;
  std::string old_tag = "TAGold title" + std::string(116, 0);
  old_tag.replace(93, 4, "2011");
  old_tag[127] = 17;

  const OpenMedia media(write_file("tags.mp3", tag + song + old_tag));
  ASSERT_TRUE(media.demuxer);
  const FFAVDemuxer& demuxer = *media.demuxer;
  EXPECT_EQ(demuxer.index[0].position, int64_t(tag.size()));
  EXPECT_EQ(text_of(demuxer, u"title"_s), "café");
  EXPECT_EQ(text_of(demuxer, u"artist"_s), "é");
  EXPECT_EQ(text_of(demuxer, u"album"_s), "あ");
  EXPECT_EQ(text_of(demuxer, u"genre"_s), "你好");
  EXPECT_EQ(text_of(demuxer, u"track"_s), "7");
  EXPECT_EQ(text_of(demuxer, u"date"_s), "2011");

  const OpenMedia old(write_file("old_tag.mp3", song + old_tag));
  EXPECT_EQ(text_of(*old.demuxer, u"title"_s), "old title");
  EXPECT_EQ(text_of(*old.demuxer, u"genre"_s), "17");
  EXPECT_FALSE(OpenMedia(write_file("no_sound", "ID3" + std::string(500, 0))).demuxer);
}

// As podcasts are: parts with rates of their own, and covers between them, in which there is what looks like a frame.
TEST(Mp3DemuxerTest, PlaysJoinedSongs) {
  std::mt19937 random(1);
  std::string file;
  std::vector<int64_t> places;
  for (const std::string rate : {"44100", "24000", "48000"}) {
    const std::string part = make_clip(rate + ".mp3", kSound + "-write_xing 0 -id3v2_version 0 -ar " + rate);
    const OpenMedia media(part);
    for (const AVIndexEntry2& entry : media.demuxer->index) places.push_back(file.size() + entry.position);
    file += read_file(part);
    for (int i = 0; i < 300000; ++i) file += char(random());
  }
  const OpenMedia media(write_file("joined.mp3", file));
  EXPECT_NEAR(media.demuxer->duration, 9000, 200);
  std::vector<int64_t> found;  // in the order of their times
  for (const AVIndexEntry2& entry : media.demuxer->index) found.push_back(entry.position);
  EXPECT_EQ(found, places);
}

// As recorded radio does.
TEST(Mp3DemuxerTest, SongsMayBeginInTheMiddleOfAFrame) {
  const std::string song = make_clip("whole.mp3", kSound + "-write_xing 0 -id3v2_version 0");
  const OpenMedia whole(song), cut(write_file("cut.mp3", read_file(song).substr(1000)));
  ASSERT_TRUE(cut.demuxer);
  const Vector<AVIndexEntry2>&all = whole.demuxer->index, &rest = cut.demuxer->index;
  const int missing = all.count() - rest.count();
  EXPECT_LE(missing, 5);
  for (int i = 0; i < rest.count(); ++i) EXPECT_EQ(rest[i].position, all[i + missing].position - 1000);
}

TEST(Mp3DemuxerTest, LeavesOtherFilesWithTagsAlone) {
  const std::string tag = "ID3\3" + std::string(5, 0) + '\x0A' + std::string(10, 0);
  const std::string old_tag = "TAG" + std::string(125, 0);
  struct Case {
    std::string name, tag;
    uint32_t codec_id;
  };
  for (const Case& c : {Case{"a.aac", tag, CODEC_AAC}, {"a.ac3", tag, CODEC_AC3}, {"a.m4a", "", CODEC_AAC}}) {
    const std::string file = read_file(make_clip(c.name, "-f lavfi -i anoisesrc=seed=1:duration=9"));
    const OpenMedia media(write_file("tagged_" + c.name, c.tag + file + old_tag));
    ASSERT_TRUE(media.demuxer) << c.name;
    EXPECT_EQ(media.demuxer->streams[0]->codec_id, c.codec_id) << c.name;
  }
}

}  // namespace
