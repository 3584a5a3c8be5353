#pragma once

#include <compare>
#include <string>

#include "foundation/ert/Types.h"

// The kernel's text: 8-bit characters, compared as unsigned bytes. A null `const char*` is the empty text.
class ert_String {
 public:
  ert_String() = default;
  ert_String(const char* textA) : textE(textA ? textA : "") {}
  ert_String(const std::string& textA) : textE(textA.c_str()) {}  // up to a zero byte

  const char* c_str() const { return textE.c_str(); }
  int32 length() const { return static_cast<int32>(textE.size()); }
  char operator[](int32 indexA) const { return textE[indexA]; }
  const std::string& string() const { return textE; }

  void clear() { textE.clear(); }
  // Makes room for nA more characters.
  void reserve(int32 nA) { textE.reserve(textE.size() + nA); }
  void appendChar(char charA) { textE += charA; }
  ert_String& operator+=(const ert_String& textA) {
    textE += textA.textE;
    return *this;
  }

  [[gnu::format(printf, 2, 3)]] ert_String& format(const char* formatA, ...);

  // Throws an ert_RangeError for a position past the end.
  ert_String& insert(int32 positionA, const char* textA);
  // Replaces every occurrence.
  ert_String& replace(const char* fromA, const char* toA);
  ert_String& remove(char charA);
  // Whether textA occurs at startA or later; positionA, when given, then receives the place.
  bool find(const char* textA, int32 startA = 0, int32* positionA = nullptr) const;
  // At most lengthA characters from startA on; none past the end.
  ert_String subString(int32 startA, int32 lengthA) const;
  // Turns every backslash into a slash.
  ert_String& toUnixPath();

  // The number at the start of the text; 0 when there is none.
  int32 toInt32() const;
  float toFloat() const;
  double toDouble() const;

  friend bool operator==(const ert_String& aA, const ert_String& bA) { return aA.textE == bA.textE; }
  friend auto operator<=>(const ert_String& aA, const ert_String& bA) { return aA.textE <=> bA.textE; }

 private:
  std::string textE;
};
