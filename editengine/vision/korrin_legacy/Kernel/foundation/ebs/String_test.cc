#include "foundation/ebs/String.h"

#include <gtest/gtest.h>

#include "foundation/ebs/Library.h"
#include "foundation/ebs/ObjectTest.h"
#include "foundation/esm/FileStreams.h"

namespace {

TEST(String, EditsItsText) {
  ebs_String text = ebs_String::fromFormat("%s\\%i", "a/b", 5);
  text.toUnixPath().replace("/", "::").insert(0, ">").remove('b');
  EXPECT_EQ(text, ">a::::5");
  EXPECT_THROW(text.insert(8, "x"), ert_RangeError);
  int32 position = 0;
  EXPECT_TRUE(text.find("::", 3, &position));
  EXPECT_EQ(position, 3);
  EXPECT_EQ(text.subString(5, 100), ":5");
  EXPECT_EQ(text.subString(7, 1), "");
  EXPECT_EQ(ebs_String(nullptr), "");
  EXPECT_LT(ebs_String("ab"), ebs_String("abc"));
  EXPECT_LT(ebs_String("z"), ebs_String("\xC3"));
  EXPECT_EQ(ebs_String(" +12 m").toInt32(), 12);
  EXPECT_EQ(ebs_String("3000000000").toInt32(), 2147483647);
  EXPECT_EQ(ebs_String("2.5e1x").toDouble(), 25);
  EXPECT_EQ(ebs_String("x").toDouble(), 0);
}

TEST(String, CleansPaths) {
  const std::string here = esm_currentDir().string();
  const std::pair<const char*, std::string> cases[] = {
      {"/a/./././b", "/a/b"}, {"/a/b/../../c", "/c"},  {"C:\\a\\..\\b", "C:/b"},
      {"/../a", "/../a"},     {"a/../b", here + "/b"}, {"", here + "/"},
  };
  for (const auto& [path, cleaned] : cases) EXPECT_EQ(ebs_String(path).normalizePath(), cleaned);
}

TEST(String, TakesWhatFollowsOnAStream) {
  const std::string text = " # no comment here\r\n word, next;\"open";
  esm_InMemStream in(text.data(), text.size(), esm_IO_TEXT);
  ebs_String string;
  EXPECT_EQ((string.readLine(in), string), " # no comment here");
  EXPECT_EQ((string.readWord(in), string), "word,");
  EXPECT_EQ((string.readUntil(in, ';'), string), "next");
  in.get();
  EXPECT_EQ((string.read(in), string), "open");
  EXPECT_TRUE(in.eof());
}

TEST(String, ItsStreamsKeepEveryCharacter) {
  ebs_initLib();
  ebs_StringListObj lines;
  lines.listE.append("a # b\n\tc");
  lines.listE.append("");
  ebs_testStreams(lines);
  EXPECT_EQ(ebs_streamOf(lines, esm_IO_TEXT), "ebs_StringListObj \n\"a # b\n\tc\"\n\"\"\nend_of_list\n");

  esm_OutMemStream out(esm_IO_TEXT);
  out.incIndent();
  out << ebs_String("a\nb");
  EXPECT_EQ(std::string(out.data(), out.data() + out.size()), "\t\"a\nb\"");
  EXPECT_THROW(out << ebs_String("\""), ert_Error);  // could not be read back
}

TEST(StringContainers, ReadAllTheirForms) {
  ebs_initLib();
  ebs_StringArr arr;
  arr.append("a");
  arr.append("b");
  ebs_testStreams(arr);
  EXPECT_EQ(ebs_streamOf(arr, esm_IO_TEXT), "ebs_StringArr 1.00\nsize = 2\n\"a\"\n\"b\"\n");
  EXPECT_TRUE(*ebs_objectFrom("ebs_StringArr 1.00 { \"a\" \"b\" }") == arr);
  EXPECT_EQ(arr.index("b"), 1);
  EXPECT_EQ(arr.index("c"), 2);

  ebs_StringListObj list;
  list.listE.append("a");
  list.listE.append("b");
  for (const char* form : {"size = 2 \"a\" \"b\"", "{ \"a\" \"b\" }", "{ \"a\" \"b\"", "\"a\" \"b\" end_of_list"}) {
    EXPECT_TRUE(*ebs_objectFrom(std::string("ebs_StringListObj ") + form) == list) << form;
  }
  for (const std::string text : {"a\r\nb", "a\nb\n"}) {
    esm_InMemStream in(text.data(), text.size(), esm_IO_TEXT);
    ebs_StringList lines;
    lines.readLines(in);
    EXPECT_TRUE(lines == list.listE) << text;
  }
}

TEST(StringContainers, FindWhereAKeyBelongs) {
  ert_TmplArr<ebs_StringPtr> arr;
  EXPECT_EQ(ebs_stringInsertPos("a", arr), 0);
  for (const char* text : {"b", "d", "f"}) arr.append(ert_make<ebs_String>(text));
  EXPECT_EQ(ebs_stringInsertPos("d", arr), 1);
  EXPECT_EQ(ebs_stringInsertPos("e", arr), 2);
  EXPECT_EQ(ebs_stringInsertPos("g", arr), 3);
  std::swap(arr[0], arr[2]);
  EXPECT_EQ(ebs_stringInsertPos("d", arr), 1);
  EXPECT_EQ(ebs_stringInsertPos("e", arr), 1);
}

}  // namespace
