#pragma once

#include <algorithm>
#include <cctype>
#include <string>
#include <vector>

#include "foundation/ebs/ClassTables.h"
#include "foundation/ebs/Object.h"
#include "foundation/esm/MemStreams.h"

// Calls the function with a new object of each class that the library creates.
template <class Function>
void ebs_forEachClass(const ebs_ClassTable& tableA, Function functionA) {
  for (const ebs_ClassId& cid : tableA.classes) {
    ebs_ObjectPtr object;
    try {
      object.create(cid);
    } catch (const ert_Error&) {
      continue;  // a class without objects, or without its library
    }
    functionA(cid, *object);
  }
}

// Gives the fields of any object values other than those of a new one, so that one test can take every class through
// its streams. It goes through the object's text and replaces each value by others, until the class reads one and
// writes it back. What a class writes as a word, such as the names of enumerations, stays.
class ebs_FilledText {
 public:
  explicit ebs_FilledText(const ebs_Object& newObjectA) : textE(write(newObjectA)) {
    for (atE = textE.find(' '); atE < textE.size();) {
      const size_t length = tokenLength();
      const size_t behind = textE.size() - atE - length;
      if (fill(textE.substr(atE, length))) ++filledE;
      atE = std::max(atE + length, textE.size() - std::min(behind, textE.size()));
    }
  }

  const std::string& text() const { return textE; }
  // How many values were replaced.
  int32 filled() const { return filledE; }

 private:
  static std::string write(const ebs_Object& objectA) {
    ebs_String text;
    objectA.toString(text);
    return text.string();
  }

  // The texts of new objects of all classes that there are.
  static const std::vector<std::string>& objects() {
    static const std::vector<std::string> texts = [] {
      std::vector<std::string> texts;
      const auto add = [&](const ebs_ClassId&, const ebs_Object& objectA) {
        try {
          texts.push_back(write(objectA));
        } catch (const ert_NotImplementedError&) {  // no streams hold it
        }
      };
      for (const auto& tables : {ebs_eClassTables(), ebs_vClassTables()}) {
        for (const ebs_ClassTable& table : tables) ebs_forEachClass(table, add);
      }
      return texts;
    }();
    return texts;
  }

  // A word, a number, a string in quotes, or one other character.
  size_t tokenLength() const {
    const auto isWord = [](uint8 charA) { return std::isalnum(charA) || charA == '_' || charA == '.' || charA == '-'; };
    size_t end = atE + 1;
    if (textE[atE] == '"') return std::min(textE.find('"', end), textE.size() - 1) + 1 - atE;
    while (isWord(textE[atE]) && end < textE.size() && isWord(textE[end])) ++end;
    return end - atE;
  }

  bool fill(const std::string& tokenA) {
    if (tokenA == "true") return replace(tokenA, "false");
    if (tokenA == "false") return replace(tokenA, "true");
    if (tokenA == "NULL") return replaceByObject(tokenA, "", "");
    if (tokenA == "end_of_list") {
      return replace(tokenA, "\"text\" end_of_list") || replace(tokenA, "7 = \"text\" end_of_list") ||
             replace(tokenA, "id = 3 ebs_IntObj 3 end_of_list") || replaceByObject(tokenA, "", " end_of_list");
    }
    if (tokenA[0] == '"') return replace(tokenA, "\"text\"");
    if (!std::isdigit(tokenA[0]) && tokenA[0] != '-') return false;
    for (const char* number : {"3", "1", "2", "4", "0.5"}) {
      if (number != tokenA && replace(tokenA, number)) return true;
    }
    return tokenA == "0" && fillEmpty();
  }

  // The number of elements of an empty array, in a line or with a line for each, or the width of an empty picture.
  bool fillEmpty() {
    const struct {
      std::string empty, before, behind;
    } forms[] = {{"0 (  )", "1 ( ", " )"},
                 {"0 (\n )", "1 ( ", " )"},
                 {"0\nheight = 0", "1\nheight = 1\n", ""},
                 {"0", "1\n", ""}};
    for (const auto& [empty, before, behind] : forms) {
      if (textE.compare(atE, empty.size(), empty) != 0) continue;
      for (const char* element : {"3", "true", "\"text\"", "( 1, 2 )", "( 1, 2, 3 )", "( 1 + i2 )", "2 exp( 0.5PI i )",
                                  "[r = 1, g = 2, b = 3]", "[u = 1, v = 2]"}) {
        if (replace(empty, before + element + behind)) return true;
      }
      return replaceByObject(empty, before, behind);
    }
    return false;
  }

  bool replaceByObject(const std::string& tokenA, const std::string& beforeA, const std::string& behindA) {
    return std::any_of(objects().begin(), objects().end(),
                       [&](const std::string& objectA) { return replace(tokenA, beforeA + objectA + behindA); });
  }

  // False when the class refuses the new text, or writes it as the old one.
  bool replace(const std::string& tokenA, const std::string& byA) {
    const std::string text = std::string(textE).replace(atE, tokenA.size(), byA);
    esm_InMemStream in(text.data(), text.size(), esm_IO_TEXT);
    std::string written;
    try {
      ebs_ObjectPtr object;
      in >> *object.create(ebs_ClassId().peek(in));
      if (!in.atEnd()) return false;
      written = write(*object);
    } catch (const ert_Error&) {
      return false;
    }
    if (written == textE) return false;
    textE = written;
    return true;
  }

  std::string textE;
  size_t atE = 0;
  int32 filledE = 0;
};
