#include "mobiletv/base/xml_parser.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <random>
#include <string>
#include <vector>

#include "platform/log_lines.h"

// The part of Expat that the comparison needs; its library comes with Exempi.
extern "C" {
struct XML_ParserStruct;
XML_ParserStruct* XML_ParserCreate(const char* encoding);
void XML_SetUserData(XML_ParserStruct* parser, void* data);
void XML_SetElementHandler(XML_ParserStruct* parser,
                           void (*start)(void* data, const char* name, const char** attributes),
                           void (*end)(void* data, const char* name));
void XML_SetCharacterDataHandler(XML_ParserStruct* parser, void (*text)(void* data, const char* text, int length));
int XML_Parse(XML_ParserStruct* parser, const char* text, int length, int is_final);
void XML_ParserFree(XML_ParserStruct* parser);
}

namespace {

std::string utf8(Stringr text) { return text.utf8().get(); }

// "name{attribute=value;...}[child...](text)"
std::string dump(const XmlTree& element) {
  std::string text = utf8(element.name) + "{";
  for (const auto& [name, value] : element.attributes) text += utf8(name) + "=" + utf8(value) + ";";
  text += "}[";
  for (const XmlTree& child : element.children) text += dump(child);
  return text + "](" + utf8(element.text) + ")";
}

std::string parsed(const std::string& document) {
  MemInStream stream(document.data(), document.size());
  XmlParser parser;
  parser.run(&stream, CS_UTF8);
  std::string text;
  for (const XmlTree& element : parser.elements()) text += dump(element);
  return text;
}

std::string parsed_by_expat(const std::string& document) {
  struct Reader {
    std::string dump;
    std::vector<std::string> texts;
  } reader;
  XML_ParserStruct* parser = XML_ParserCreate(nullptr);
  XML_SetUserData(parser, &reader);
  XML_SetElementHandler(
      parser,
      [](void* data, const char* name, const char** attributes) {
        auto* reader = static_cast<Reader*>(data);
        reader->texts.emplace_back();
        reader->dump += name + std::string("{");
        for (; *attributes; attributes += 2) reader->dump += attributes[0] + std::string("=") + attributes[1] + ";";
        reader->dump += "}[";
      },
      [](void* data, const char*) {
        auto* reader = static_cast<Reader*>(data);
        reader->dump += "](" + reader->texts.back() + ")";
        reader->texts.pop_back();
      });
  XML_SetCharacterDataHandler(parser, [](void* data, const char* text, int length) {
    static_cast<Reader*>(data)->texts.back().append(text, length);
  });
  EXPECT_EQ(XML_Parse(parser, document.data(), document.size(), 1), 1) << document;
  XML_ParserFree(parser);
  return reader.dump;
}

// Writes random documents that use all of XML that the guide data may: both kinds of quotation marks, entities,
// quotation marks and markup characters in texts, text between children.
class DocumentWriter {
 public:
  explicit DocumentWriter(int seed) : random_(seed) {}

  std::string document() {
    std::string text = pick({"", "<?xml version=\"1.0\" encoding='UTF-8'?>\n", "<?xml version='1.0'?>"});
    text += pick({"", "<!-- it's \"one\" <b> -->\r\n", "<!DOCTYPE esg:ESGDATA>\n"});
    return text + element(0) + pick({"", "\n"});
  }

 private:
  std::string pick(const std::vector<std::string>& choices) { return choices[random_() % choices.size()]; }
  std::string name() { return pick({"a", "Title", "esg:ESGDATA", "_x-1", "Content"}); }
  std::string blank() { return pick({" ", "  ", "\n\t"}); }

  std::string text(const char* also) {
    std::string text;
    for (int i = random_() % 8; i > 0; --i) {
      text += pick({"word", "&amp;", "&lt;", "&gt;lt;", "&quot;", "12:30", "\xE4\xB8\xAD", "\xF0\x9F\x98\x80", "=",
                    "/>", "a, b", "!", also});
    }
    return text;
  }

  std::string element(int depth) {
    const std::string tag = name();
    std::string text = "<" + tag;
    for (int i = random_() % 4; i > 0; --i) {
      const bool single = random_() % 2;
      text += blank() + pick({"x", "y-", "Lang:"}) + std::to_string(i) + pick({"=", " = "});
      text += single ? "'" + this->text("\"") + "'" : "\"" + this->text("'") + "\"";
    }
    text += pick({"", " "});
    if (random_() % 4 == 0) return text + "/>";
    text += ">" + this->text("it's 5\" ");
    for (int i = depth < 5 ? random_() % 4 : 0; i > 0; --i) text += element(depth + 1) + this->text("\"\n");
    return text + "</" + tag + pick({">", " >"});
  }

  std::mt19937 random_;
};

TEST(XmlParserTest, ReadsWhatExpatReads) {
  for (int seed = 0; seed < 300; ++seed) {
    const std::string document = DocumentWriter(seed).document();
    ASSERT_EQ(parsed(document), parsed_by_expat(document)) << document;
  }
}

TEST(XmlParserTest, ReadsOnAfterMistakesAndSaysWhereTheyAre) {
  const struct {
    const char *document, *tree;
    std::vector<const char*> warnings;
  } kDocuments[] = {
      {"\n<a b c=\"1\">",
       "a{b=;}[](>)",
       {"(2 : 6) : warning: \"=\" expected after attr name", "string expected after attr \"=\"",
        "\">\" expected after tag name"}},
      {"<a x=word/>", "a{x=;}[]()", {"(1 : 9) : warning: string expected after attr \"=\""}},
      {"<a>t&amp;u", "a{}[](t&amp;u)", {}},
      {"<!-- x --->text<a/>", "a{}[]()", {}},
  };
  for (const auto& [document, tree, warnings] : kDocuments) {
    platform::TakeLogLines();
    EXPECT_EQ(parsed(document), tree) << document;
    const auto lines = platform::TakeLogLines();
    ASSERT_EQ(lines.size(), warnings.size()) << document;
    for (size_t i = 0; i < lines.size(); ++i) EXPECT_THAT(lines[i].text, testing::HasSubstr(warnings[i]));
  }
  std::mt19937 random(1);
  for (int seed = 0; seed < 100; ++seed) {
    std::string document = DocumentWriter(seed).document();
    for (int i = 0; i < 5; ++i) document[random() % document.size()] = "<>\"'/=&;! \\-\0\xFF"[random() % 14];
    parsed(document);
  }
  platform::TakeLogLines();
  std::string deep;
  for (int i = 0; i < 10000; ++i) deep += "<a>";
  parsed(deep);
  EXPECT_THAT(platform::TakeLogLines().at(0).text, testing::HasSubstr("nested too deeply"));
}

TEST(XmlTreeTest, FindsMembersByPath) {
  const std::string document = "<a x='1' ID='2'><Schedule/><b><Title>1</Title></b><b><Title>2</Title></b></a>";
  MemInStream stream(document.data(), document.size());
  XmlParser parser;
  parser.run(&stream, CS_UTF8);
  const XmlTree& root = parser.elements()[0];
  EXPECT_EQ(utf8(root.find_member(u"b/Title"_s)->text), "1");
  EXPECT_EQ(utf8(root.find_member(u"Schedule"_s)->closing_text), "");
  EXPECT_EQ(utf8(root.attribute(u"ID"_s)), "2");
  EXPECT_EQ(utf8(root.attribute(u"id"_s)), "");
  for (Stringr path : {u"schedule"_s, u"Schedule/Title"_s, u"/b"_s}) EXPECT_EQ(root.find_member(path), nullptr);
}

TEST(UnescapeXmlTest, ReplacesNamedEntities) {
  const std::pair<Stringr, Stringr> kTexts[] = {
      {u"&amp;&lt"_s, u"&&lt"_s},
      {u"&&lt;&&euro;&gt"_s, u"&<&&euro;&gt"_s},
      {u"&amp;lt; &Eacute;&eacute;&yuml;&lsquo;"_s, u"&lt; \u00C9\u00E9\u00FF\u2018"_s},
      {u"&mdash;&AMP;"_s, u"\u0097&AMP;"_s},
  };
  for (const auto& [text, expected] : kTexts) EXPECT_EQ(utf8(unescape_xml(text)), utf8(expected));
}

// Keywords, which XML has none of: they count as whole words only.
TEST(LanguageTableTest, KnowsKeywordsAndLineComments) {
  const LanguageTable table("\1_\0'\0'\0\\\0\0//\0\n\0\0\0if\0+\0++\0");
  enum { STRING = 1, WORD, IF, BLANK, PLUS, PLUS_PLUS };
  const auto tokens = [&](const std::string& text) {
    std::vector<int> ids;
    uint32_t entry = 0;
    for (char character : text) {
      entry = table.entry(entry & 0xFFFF, LanguageTable::column_of(character));
      if (entry >> 16) ids.push_back(entry >> 16);
    }
    return ids;
  };
  using testing::ElementsAre;
  EXPECT_THAT(tokens("IF iff i_if+\n"), ElementsAre(IF, BLANK, WORD, BLANK, WORD, PLUS));
  EXPECT_THAT(tokens("+++a'b\\'c' /x// if +\nif\n"),
              ElementsAre(PLUS_PLUS, PLUS, WORD, STRING, BLANK, BLANK, WORD, BLANK, BLANK, IF));
}

}  // namespace
