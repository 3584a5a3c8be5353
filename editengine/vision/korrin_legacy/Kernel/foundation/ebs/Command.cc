#include "foundation/ebs/Command.h"

#include <cctype>

namespace {

bool isBlank(char charA) { return charA == ' ' || charA == '\t'; }

// Signs other than _ ` { | } ~
bool isSpecial(char charA) { return charA > ' ' && charA < '_' && !std::isalnum(charA); }

}  // namespace

ebs_Command::ebs_Command(const ebs_String& textA) : textE(textA) { cursorE = skipBlanks(0); }

ebs_String ebs_Command::word(int32 indexA) const {
  int32 position = cursorE;
  for (int32 i = 1; i < indexA; ++i) position = skipBlanks(wordEnd(position));
  return textE.subString(position, wordEnd(position) - position);
}

ebs_String ebs_Command::popWord(bool* moreA) {
  const ebs_String next = word();
  cursorE = skipBlanks(wordEnd(cursorE));
  if (moreA) *moreA = wordEnd(cursorE) > cursorE;
  return next;
}

int32 ebs_Command::skipBlanks(int32 positionA) const {
  while (isBlank(textE[positionA])) ++positionA;
  return positionA;
}

// The end of the word that begins at the position; the position itself where the command ends.
int32 ebs_Command::wordEnd(int32 positionA) const {
  const char first = textE[positionA];
  if (first == 0 || first == '#') return positionA;
  if (first == '(' || first == ')' || first == ';') return positionA + 1;
  int32 end = positionA + 1;
  if (first == '"') {
    while (textE[end] && textE[end] != '"') ++end;
    return textE[end] ? end + 1 : end;
  }
  const auto belongs = [first](char charA) {
    if (charA == 0 || charA == '#' || isBlank(charA)) return false;
    if (std::isdigit(first) && charA == '.') return true;
    return isSpecial(charA) == isSpecial(first);
  };
  while (belongs(textE[end])) ++end;
  return end;
}
