#include "mobiletv/demux/wav_header.h"

#include "mobiletv/demux/media_testing.h"

namespace {

TEST(WavHeaderTest, FindsTheCodec) {
  struct Case {
    std::string codec;
    uint32_t codec_id;
    int extradata_size;
    std::string options = "";
  };
  for (const Case& c : {Case{"pcm_u8", CODEC_PCM_U8, 0},
                        {"pcm_s24le", CODEC_PCM_S24LE, 0},  // the true format tag is in the extension
                        {"pcm_f64le", CODEC_NONE, 0},
                        {"aac", CODEC_AAC, 5, " -ac 6"},
                        {"adpcm_ms", CODEC_NONE, 32}}) {
    const std::string file =
        read_file(make_clip(c.codec + ".wav", "-f lavfi -i sine=duration=0.1 -c:a " + c.codec + c.options));
    MemInStream input(file.data(), file.size());
    input.seek(file.find("fmt ") + 4);
    const int size = input.get_le32();
    const int64_t start = input.position();
    FFAVStream stream;
    get_wav_header(input, stream, size);
    EXPECT_EQ(stream.codec_id, c.codec_id) << c.codec;
    EXPECT_EQ(stream.extradata_size, c.extradata_size) << c.codec;
    EXPECT_EQ(stream.sample_rate, 44100) << c.codec;
    EXPECT_EQ(input.position(), start + size) << c.codec;
  }
}

}  // namespace
