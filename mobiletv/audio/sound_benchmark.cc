// What a second of sound costs this room's decoders and the installed library's, in milliseconds. Without arguments;
// under an emulator both are emulated, and the library uses whatever processor that has.

#include <stdio.h>
#include <time.h>

#include "mobiletv/audio/aac_decoder.h"
#include "mobiletv/audio/ac3_decoder.h"
#include "mobiletv/audio/dca_decoder.h"
#include "mobiletv/audio/flac_decoder.h"
#include "mobiletv/audio/library_testing.h"
#include "mobiletv/audio/mpa_decoder.h"
#include "mobiletv/audio/wma_decoder.h"
#include "mobiletv/codec_base/codec_testing.h"

namespace {

constexpr int kRate = 44100, kChannels = 2, kSeconds = 4;

struct Row {
  const char* encoder;
  const char* options;
  const char* decoder;
  uint32_t codec_id;
  bool (*bind)(CodecContext& context);
};
constexpr Row kRows[] = {
    {"aac", "b=128000:aac_coder=fast", "aac", CODEC_AAC, bind_codec<AacDecoder>},
    {"aac", "b=128000:aac_coder=fast", "aac_fixed", CODEC_AAC, bind_codec<AacDecoder>},
    {"libmp3lame", "b=128000", "mp3float", CODEC_MP3, bind_codec<MpaDecoder>},
    {"libmp3lame", "b=128000", "mp3", CODEC_MP3, bind_codec<MpaDecoder>},
    {"mp2", "b=192000", "mp2float", CODEC_MP2, bind_codec<MpaDecoder>},
    {"ac3", "b=384000", "ac3", CODEC_AC3, bind_codec<Ac3Decoder>},
    {"ac3", "b=384000", "ac3_fixed", CODEC_AC3, bind_codec<Ac3Decoder>},
    {"flac", "", "flac", CODEC_FLAC, bind_codec<FlacDecoder>},
    {"dca", "strict=-2:b=768000", "dca", CODEC_DTS, bind_codec<DcaDecoder>},
    {"wmav2", "b=128000", "wmav2", CODEC_WMA2, bind_codec<WmaDecoder>},
};

// The best of three runs over all packets.
template <typename Decode>
double milliseconds(const CodedSound& coded, Decode decode) {
  double best = 1e9;
  for (int run = 0; run < 3; ++run) {
    const clock_t start = clock();
    for (const Bytes& packet : coded.packets) decode(packet);
    best = std::min(best, double(clock() - start) * 1000 / CLOCKS_PER_SEC / kSeconds);
  }
  return best;
}

}  // namespace

int main() {
  for (const Row& row : kRows) {
    const CodedSound coded =
        library_encode(row.encoder, make_music(kRate, kChannels, kSeconds), kRate, kChannels, row.options);
    CodecContext context;
    context.codec_id = row.codec_id;
    context.sample_rate = kRate;
    context.channels = kChannels;
    context.bit_rate = 128000;  // WMA's; others have theirs in the stream
    context.block_align = coded.packets[0].size();
    context.set_extradata(coded.extradata.data(), coded.extradata.size());
    if (!row.bind(context)) return 1;
    const double own = milliseconds(
        coded, [&](const Bytes& packet) { avcodec_decode_frame(context, *make_packet(packet.data(), packet.size())); });
    LibraryCodec library(avcodec_find_decoder_by_name(row.decoder), kRate, kChannels, "b=128000", coded.extradata,
                         context.block_align);
    const double others = milliseconds(coded, [&](const Bytes& packet) { library.decode(packet, nullptr); });
    printf("%-10s %6.1f   library %6.1f   ratio %.2f\n", row.decoder, own, others, own / others);
  }
}
