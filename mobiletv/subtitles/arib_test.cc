#include <gtest/gtest.h>
extern "C" {
#include <aribb24/aribb24.h>
#include <aribb24/decoder.h>
}

#include <random>
#include <regex>
#include <string>

#include "mobiletv/base/debug_log.h"
#include "mobiletv/codec_base/codec_testing.h"
#include "mobiletv/subtitles/arib_caption.h"
#include "mobiletv/subtitles/arib_text.h"
#include "mobiletv/subtitles/overlay.h"

namespace {

// What an ARIB text library makes of it.
std::string library_text(const std::string& bytes, void (*initialize)(arib_decoder_t*) = arib_initialize_decoder) {
  arib_instance_t* const instance = arib_instance_new(nullptr);
  arib_decoder_t* const decoder = arib_get_decoder(instance);
  initialize(decoder);
  std::string text(4 * bytes.size() + 10, 0);
  const auto* const start = reinterpret_cast<const unsigned char*>(bytes.data());
  text.resize(arib_decode_buffer(decoder, start, bytes.size(), text.data(), text.size()));
  arib_finalize_decoder(decoder);
  arib_instance_destroy(instance);
  return text;
}

std::string our_text(const std::string& bytes) {
  return get_arib_str(reinterpret_cast<const uint8_t*>(bytes.data()), bytes.size()).utf8().get();
}

// Words as broadcasts write them: kanji with hiragana, katakana, Latin letters, signs.
std::string random_text(std::minstd_rand& random) {
  const auto code = [&](int first, int last) { return static_cast<char>(first + random() % (last - first + 1)); };
  std::string text;
  for (int words = 1 + random() % 8; words > 0; --words) {
    const int length = 1 + random() % 6;
    switch (random() % 6) {
      case 0:
        for (int i = 0; i < length; ++i) text += {code(0x30, 0x4E), code(0x21, 0x7E), code(0xA1, 0xF3)};
        break;
      case 1:  // katakana in the right half, then hiragana again
        text += "\x1B\x7C";
        for (int i = 0; i < length; ++i) text += code(0xA1, 0xF6);
        text += "\x1B\x7D";
        break;
      case 2:
        text += '\x0E';
        for (int i = 0; i < length; ++i) text += code('0', 'Z');
        text += '\x0F';
        break;
      case 3:
        text += {'\x19', code(0x21, 0x73), '\x1D', code(0x21, 0x76), code(0xF9, 0xFE)};
        break;
      case 4:
        text += std::string("\x1B\x24\x3B\x7E") + code(0x21, 0x40) + "\x1B\x24\x42\x76" + code(0x27, 0x4B);
        break;
      case 5:
        text += "\x1B\x29\x31\x0E" + std::string{code(0x21, 0x76)} + "\x0F\x1B\x29\x4A";
        break;
    }
  }
  return text;
}

TEST(Arib, TextIsWhatTheLibraryReads) {
  std::minstd_rand random;
  for (int i = 0; i < 300; ++i) {
    const std::string bytes = random_text(random);
    ASSERT_EQ(library_text(bytes), our_text(bytes)) << testing::PrintToString(bytes);
  }
}

TEST(Arib, SymbolsAndLineBreaksOfTexts) {
  EXPECT_EQ("[HV][PPV]→年", our_text("\x7A\x50\x7A\x72\x7C\x21\x7C\x27"));
  EXPECT_EQ("(pe[DJ]⅛☎㉛", our_text("\x7C\x74\x7C\x79\x7D\x5D\x7D\x7B\x7E\x7D"));
  EXPECT_EQ("", our_text("\x7D\x4E\x7D\x77\x77\x21\x7E\x7E"));
  EXPECT_EQ("Ａ\nＢ\nＣ", our_text("\x0E\x41\x0D\x42\x0D\x43"));
  const std::string drawn_by_broadcast = our_text("\x1B\x28\x20\x41\x21\x1B\x24\x28\x20\x40\x21\x21\x0E\x41");
  EXPECT_EQ("Ａ", drawn_by_broadcast);
  const std::string parameters = our_text("\x9B\x37\x20\x53\x90\x20\x44\x90\x51\x95\x40\x60\x21\x95\x4F\x0E\x41\x9B");
  EXPECT_EQ("Ａ", parameters);
}

class AribCaptions : public testing::Test {
 protected:
  AribCaptions() {
    context_.overlay = &overlay_;
    bind_codec<AribCaptionDecoder>(context_);
    decode(0, std::string("\x00\x01\x00jpn\x00", 7));
  }

  static std::string be16(int number) { return {static_cast<char>(number >> 8), static_cast<char>(number)}; }
  static std::string unit(int kind, const std::string& data) {
    return std::string{0x1F, static_cast<char>(kind), 0} + be16(data.size()) + data;
  }
  void decode(int group, const std::string& data, int part = 0, int last_part = 0) {
    const std::string packet = std::string("\x80\xFF\xF0") + static_cast<char>(group << 2) + static_cast<char>(part) +
                               static_cast<char>(last_part) + be16(data.size()) + data;
    avcodec_decode_frame(context_, *make_packet(packet.data(), packet.size(), 1000));
  }
  void decode_text(const std::string& text) {
    decode(0x21, std::string(4, 0) + unit(0x30, "a shape") + unit(0x20, text));
  }
  std::string row(int number) const {
    String text;
    for (const uint32_t* cell = overlay_.cells[number]; *cell; ++cell) text.append(static_cast<char16_t>(*cell));
    return text.utf8().get();
  }

  CodecContext context_;
  FFAVSubtitle overlay_;
};

TEST_F(AribCaptions, FillTheRowsOfTheOverlay) {
  EXPECT_EQ(uint32_t{'j' | 'p' << 8 | 'n' << 16}, context_.language);
  decode_text(
      "\x0C\xA4\xA2\xC6\xFC\x0D\x81\x0E"
      "AB\x9D\x20\x45\x0C");
  EXPECT_EQ("あ日", row(0));
  EXPECT_EQ("ＡＢ", row(1));
  EXPECT_EQ(FFAVSubtitle::cell(0xFF22, 1), overlay_.cells[1][1]);
  EXPECT_TRUE(overlay_.shows_at(1499));
  EXPECT_FALSE(overlay_.shows_at(1500));

  context_.subtitle_pages = 8;  // hiragana have a set of their own
  decode_text("\x0C\xA2\x46\x7C");
  EXPECT_EQ("あ日", row(0));
  EXPECT_EQ("", row(1));
  EXPECT_TRUE(overlay_.shows_at(10999));

  decode_text("\x0C\xA2\x0D\xA4\x0D\xA6");
  EXPECT_EQ("あ", row(0));
  EXPECT_EQ("い う", row(1)) << "a third line shares the second row";

  decode(0, std::string("\x00\x01\x00por\x00", 7));
  decode_text("\x0Cn\xE3o");
  EXPECT_EQ("não", row(0));

  CodecContext video;
  video.width = video.height = 500;
  overlay_.render_pending(video);
  EXPECT_EQ(1, overlay_.regions.count());
  avcodec_flush(context_);
  EXPECT_EQ(0, overlay_.regions.count()) << "nothing stays after a jump";
}

TEST_F(AribCaptions, AreWhatTheLibraryReads) {
  const struct {
    bool full_segment;
    std::string text, rows[2];
  } kCases[] = {
      // A sign that the broadcast draws, before kanji.
      {false, "\x21\xB5\xA4\xA4\xF2\xA4\xC4\xA4\xB1\xA4\xC6", {"気をつけて"}},
      {false, "\x0E\x41\x0F\x21\x1D\x2B", {"Ａカ"}},
      // Macros get other letters to hand.
      {true, "\x1D\x61\x0E\x2B\x61\x69\xA2\x1D\x60\x46\x7C", {"カメラあ日"}},
      {true, "\x1D\x6F\x41\x1D\x6E\x2B\x0E\x22\xC1\x1D\x62\x46\x7C\xA2", {"ＡカあＡ日あ"}},
      // Lines with places, in characters and in pixels.
      {true, "\x1C\x44\x42\xA2\xA4\x1C\x46\x42\xA4", {"あい", "い"}},
      {false, "\x9B\x31\x30;200\x20\x61\xA4\xA2\x9B\x31\x30;230\x20\x61\xA4\xA4", {"あ", "い"}},
  };
  const std::regex unknown_character("〓");
  for (const auto& [full_segment, text, rows] : kCases) {
    context_.subtitle_pages = full_segment ? 8 : 0;
    decode_text("\x0C" + text);
    EXPECT_EQ(rows[0], row(0));
    EXPECT_EQ(rows[1], row(1));
    const auto initialize = full_segment ? arib_initialize_decoder_a_profile : arib_initialize_decoder_c_profile;
    EXPECT_EQ(rows[0] + rows[1], std::regex_replace(library_text(text, initialize), unknown_character, ""));
  }
}

// A line in the log for each of them would fill the card.
TEST_F(AribCaptions, TellOnceOfCharactersThatTheyLack) {
  const int lines = debug_log.line_count();
  decode_text(std::string(30000, '\x21') + "\x1B\x21\x1B\x24\x21");
  EXPECT_EQ(lines + 1, debug_log.line_count());
}

TEST_F(AribCaptions, SurviveALostPart) {
  const std::string statement = std::string(4, 0) + unit(0x20,
                                                         "\x0C\x0E"
                                                         "AB");
  decode(1, statement.substr(0, 6), 0, 1);  // the second part is lost
  decode(1, statement.substr(0, 6), 0, 1);
  decode(1, statement.substr(6), 1, 1);
  EXPECT_EQ("ＡＢ", row(0));
  decode(1, statement.substr(6), 1, 1);  // the first one is lost
  decode_text(
      "\x0C\x0E"
      "C");
  EXPECT_EQ("Ｃ", row(0));
}

}  // namespace
