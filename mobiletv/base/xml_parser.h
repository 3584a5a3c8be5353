#pragma once

#include "mobiletv/base/byte_in_stream.h"
#include "mobiletv/base/strings.h"
#include "mobiletv/base/token_filter.h"
#include "mobiletv/base/vector.h"

// An element. It owns all below it.
struct XmlTree {
  struct Attribute {
    String name, value;
  };

  String name;
  String closing_text;  // what stands in the closing tag
  String text;          // the characters between the tags, without those of the children
  Vector<Attribute> attributes;
  Vector<XmlTree> children;

  // The first child of that name, or the one that a path of names leads to ("Schedule/Title"); null when there is none.
  const XmlTree* find_member(Stringr path) const;
  // The value of the attribute; empty when there is none.
  Stringr attribute(Stringr name) const;
};

// Reads XML, however damaged: each problem is logged with its place, and reading goes on. Comments inside an element
// count as its text. Elements nested deeper than kDeepest end the reading.
class XmlParser : public TokenFilter {
 public:
  static constexpr int kDeepest = 200;

  XmlParser();

  // What run has read, in input order.
  const Vector<XmlTree>& elements() const { return elements_; }

 protected:
  void on_action() override;
  void process_token() override;

 private:
  int skip_blanks();
  bool at_name() const;
  void process_elem(XmlTree* element);
  void process_attributes(XmlTree* element);
  void process_content(XmlTree* element);

  Vector<XmlTree> elements_;
  int depth_ = 0;
};

// The text with the named character entities of HTML 4 replaced by their characters. Others stay as they are.
String unescape_xml(Stringr text);
