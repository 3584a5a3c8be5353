#pragma once

#include "foundation/ebs/String.h"

// Tokenises a command line. A word is a text in double quotes, a number, a name, one of ( ) ; or a run of other signs
// such as <=. A # begins a comment.
class ebs_Command {
 public:
  explicit ebs_Command(const ebs_String& textA);

  const ebs_String& text() const { return textE; }
  // The word that follows indexA - 1 others; 0 also means the next one. Empty at the end.
  ebs_String word(int32 indexA = 0) const;
  // Takes the next word; moreA, when given, receives whether another one follows.
  ebs_String popWord(bool* moreA = nullptr);

 private:
  int32 wordEnd(int32 positionA) const;
  int32 skipBlanks(int32 positionA) const;

  ebs_String textE;
  int32 cursorE = 0;  // at the next word
};
