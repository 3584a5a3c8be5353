#include "mobiletv/base/strings.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <string>

#include "mobiletv/base/char_flags.h"
#include "mobiletv/base/files.h"
#include "platform/testing/handset.h"

namespace {

std::u16string text_of(Stringr text) { return {text.units(), static_cast<size_t>(text.length())}; }

TEST(StringTest, CopiesShareUnitsUntilOneChanges) {
  const Stringr constant = u"constant"_s;
  String a = constant;
  EXPECT_EQ(a.units(), constant.units());
  a.append(u'!');
  String b = a;
  EXPECT_EQ(a.units(), b.units());
  b.insert(0, u'-');
  b.erase_between(1, 6);
  b.append(b);
  EXPECT_EQ(text_of(a), u"constant!");
  EXPECT_EQ(text_of(b), u"-ant!-ant!");
  EXPECT_EQ(text_of(constant), u"constant");
  const char16_t* const own = b.units();
  EXPECT_EQ(b.reserve(3), own);  // the only owner changes in place
  EXPECT_EQ(text_of(b), u"-an");
  EXPECT_EQ(text_of(a + " \xC3\xA9 " + INT32_MIN + u"."_s), u"constant! \u00E9 -2147483648.");
}

TEST(StringTest, ConvertsUtf8BothWays) {
  constexpr char kText[] = "a\xC3\xA9\xE4\xB8\xAD\xF0\x9F\x98\x80";
  String text;
  text.append(kText, strlen(kText));
  EXPECT_EQ(text_of(text), u"a\u00E9\u4E2D\U0001F600");
  EXPECT_STREQ(text.utf8().get(), kText);
  // A cut character is dropped; half a pair stands for itself.
  String cut;
  cut.append(kText, strlen(kText) - 1);
  EXPECT_EQ(text_of(cut), u"a\u00E9\u4E2D");
  text.reserve(4);
  EXPECT_STREQ(text.utf8().get(), "a\xC3\xA9\xE4\xB8\xAD\xED\xA0\xBD");
}

TEST(StringTest, FindsAndMatches) {
  const String text = u"rtsp://host/a"_s;
  EXPECT_EQ(text.find(u"/"_s), 5);
  EXPECT_EQ(text.find(u"/"_s, 7), 11);
  EXPECT_EQ(text.find(u""_s, 13), 13);
  EXPECT_EQ(text.find(u"a"_s, 13), -1);
  const Stringr list = u"http://\0RTSP://\0/A"_s;
  const int matches[] = {0, 0, 0, 1, 0, 1, 0};
  for (int mode = 0; mode < 7; ++mode) EXPECT_EQ(text.in_list(list, mode), matches[mode]) << mode;
  EXPECT_EQ(text.in_list(u"x\0rtsp://host/a"_s, Stringr::LIST_EQUAL), 1);
  EXPECT_EQ(text.in_list(u"RTSP://HOST/A"_s, Stringr::LIST_EQUAL_NOCASE), 1);

  StringList list_of_parts;
  list_of_parts.tokenify(u",a,,b;c"_s, u",;"_s);
  ASSERT_EQ(list_of_parts.count(), 3);
  EXPECT_EQ(text_of(list_of_parts[0]) + text_of(list_of_parts[1]) + text_of(list_of_parts[2]), u"abc");
}

TEST(StringTest, ReadsAndPrintsNumbers) {
  constexpr std::pair<const char16_t*, int> kNumbers[] = {
      {u"0x1F", 31}, {u"-12k", -12288}, {u"b101", 5},     {u"08", 8},   {u"o17", 15}, {u"1a", 20},
      {u"-0", 0},    {u"2M,", 2 << 20}, {u"1g", 1 << 30}, {u"text", 0}, {u"", 0},
  };
  for (const auto& [text, value] : kNumbers) EXPECT_EQ(atoi_t(text), value) << value;
  const String path = u"/"_s;
  const std::pair<String, const char16_t*> kSums[] = {
      {path + u'a' + '\xE9' + '/', u"/a\u00E9/"},
      {path + 3000000000u, u"/3000000000"},
      {path + -5000000000, u"/-5000000000"},
      {path + UINT64_MAX, u"/18446744073709551615"},
      {path + INT64_MIN, u"/-9223372036854775808"},
      {path + uint8_t{47} + int8_t{-128}, u"/47-128"},
      {path + Stringr::LIST_BEGINS + size_t{0}, u"/20"},
  };
  for (const auto& [sum, text] : kSums) EXPECT_EQ(text_of(sum), text);
  char16_t units[20];
  const auto printed = [&](int count) { return std::u16string(units, count); };
  EXPECT_EQ(printed(String::print_uint32(units, 7, 3)), u"007");
  EXPECT_EQ(printed(String::print_uint32(units, 0, 0)), u"0");
  EXPECT_EQ(printed(String::print_uint64(units, UINT64_MAX)), u"18446744073709551615");
  EXPECT_EQ(printed(String::print_hex(units, 0xBEEF, 5)), u"0BEEF");
}

TEST(StringTest, KnowsCharactersAndPaths) {
  constexpr std::pair<int, int> kFlags[] = {{'F', 0xA1}, {'g', 0x22},  {'7', 0x24},  {'_', 0x28}, {' ', 0x30},
                                            {'~', 0x20}, {'\t', 0x10}, {'\n', 0x50}, {0, 0x50},   {0x7F, 0x40}};
  for (const auto& [character, flags] : kFlags) EXPECT_EQ(char_flags[character], flags) << character;

  const std::vector<std::array<Stringr, 3>> paths = {
      {u"dir/name.ext"_s, u"dir/name"_s, u"ext"_s},
      {u"dir.d/name"_s, u"dir.d/name"_s, u""_s},
      {u".hidden"_s, u""_s, u"hidden"_s},
      {u"a.b.c"_s, u"a.b"_s, u"c"_s},
  };
  for (const auto& [path, name, extension] : paths) {
    EXPECT_TRUE(file_get_pathname(path) == name) << path.utf8().get();
    EXPECT_TRUE(file_get_ext(path) == extension) << path.utf8().get();
  }
  platform::Handset handset;
  EXPECT_EQ(xmake_dir(u"/sdcard/a/b/"_s), 0);
  EXPECT_TRUE(handset.Exists("/sdcard/a/b"));
  EXPECT_EQ(xmake_dir(u"/sdcard/a"_s), -1);
}

}  // namespace
