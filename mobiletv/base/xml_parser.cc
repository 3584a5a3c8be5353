#include "mobiletv/base/xml_parser.h"

#include "mobiletv/base/char_flags.h"
#include "mobiletv/base/debug_log.h"

namespace {

// Words hold letters, digits and _-,:\ ; strings stand in quotation marks of either kind, with the backslash as escape.
constexpr char XmlSM_syntaxParam[] =
    "\1_-,:\\\0"
    "\"\0\"\0\\\0'\0'\0\\\0\0"
    "<!--\0-->\0\0\0"
    "/>\0<\0<!\0</\0<?\0=\0>\0";
enum XmlToken {
  XML_STRING = 1,
  XML_STRING_2,
  XML_WORD,
  XML_BLANK,
  XML_EMPTY_END,
  XML_START,
  XML_DECLARATION,
  XML_CLOSING,
  XML_INSTRUCTION,
  XML_EQUALS,
  XML_END,
};

}  // namespace

const XmlTree* XmlTree::find_member(Stringr path) const {
  const int slash = path.find(u"/"_s);
  const String first = slash < 0 ? String(path) : path.part(0, slash);
  for (const XmlTree& child : children) {
    if (!(child.name == first)) continue;
    return slash < 0 ? &child : child.find_member(path.part(slash + 1, path.length()));
  }
  return nullptr;
}

Stringr XmlTree::attribute(Stringr name) const {
  for (const Attribute& attribute : attributes) {
    if (attribute.name == name) return attribute.value;
  }
  return {};
}

XmlParser::XmlParser() : TokenFilter(XmlSM_syntaxParam) { expect_strings(false); }

// Strings stand inside tags only: a quotation mark in a text is part of the text.
void XmlParser::on_action() {
  switch (token_id_) {
    case XML_START:
    case XML_DECLARATION:
    case XML_CLOSING:
    case XML_INSTRUCTION:
      expect_strings(true);
      break;
    case XML_EMPTY_END:
    case XML_END:
      expect_strings(false);
      break;
  }
}

int XmlParser::skip_blanks() {
  while (get_token() == XML_BLANK) {
  }
  return token_id_;
}

bool XmlParser::at_name() const { return char_is(token_[0], CHAR_UPPER | CHAR_LOWER | CHAR_UNDERSCORE); }

void XmlParser::process_token() {
  if (token_id_ == XML_DECLARATION || token_id_ == XML_INSTRUCTION) {
    while (token_id_ != XML_END && token_id_ != 0) get_token();
  } else if (token_id_ == XML_START) {
    process_elem(elements_.append({}));
  }
}

// The "<" has been read.
void XmlParser::process_elem(XmlTree* element) {
  if (depth_ == kDeepest) {
    put_warning("elements are nested too deeply", DebugLog::kYellow);
    while (get_token() != 0) {
    }
    return;
  }
  ++depth_;
  skip_blanks();
  if (!at_name()) put_warning("tag name expected here", DebugLog::kYellow);
  element->name = token_;
  process_attributes(element);
  if (token_id_ != XML_EMPTY_END) {
    if (token_id_ != XML_END) put_warning("\">\" expected after tag name", DebugLog::kYellow);
    process_content(element);
  }
  --depth_;
}

void XmlParser::process_attributes(XmlTree* element) {
  while (skip_blanks() != 0 && at_name()) {
    XmlTree::Attribute* attribute = element->attributes.append({token_, {}});
    if (skip_blanks() != XML_EQUALS) put_warning("\"=\" expected after attr name", DebugLog::kYellow);
    const int id = skip_blanks();
    if (id == XML_STRING || id == XML_STRING_2) {
      attribute->value = unescape_xml(token_.part(1, token_.length() - 1));
    } else {
      put_warning("string expected after attr \"=\"", DebugLog::kYellow);
    }
  }
}

void XmlParser::process_content(XmlTree* element) {
  while (get_token() != 0) {
    if (token_id_ == XML_START) {
      process_elem(element->children.append({}));
    } else if (token_id_ == XML_CLOSING) {
      while (skip_blanks() != XML_END && token_id_ != 0) element->closing_text.append(token_);
      element->text = unescape_xml(element->text);
      return;
    } else {
      element->text.append(token_);
    }
  }
}
