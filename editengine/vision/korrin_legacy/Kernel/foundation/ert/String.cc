#include "foundation/ert/String.h"

#include <algorithm>
#include <charconv>

#include "foundation/ert/Error.h"

ert_String& ert_String::format(const char* formatA, ...) {
  va_list args;
  va_start(args, formatA);
  textE = ert_format(formatA, args);
  va_end(args);
  return *this;
}

ert_String& ert_String::insert(int32 positionA, const char* textA) {
  if (positionA < 0 || positionA > length()) {
    throw ert_RangeError(
        "ert_TmplString< T >& ert_TmplString< T >::insert( int32 positionA, const T* subCStringA ): insertion past end "
        "of string at position %i;*this: '%s', subString: '%s', length = %i",
        positionA, c_str(), textA, length());
  }
  textE.insert(positionA, textA);
  return *this;
}

ert_String& ert_String::replace(const char* fromA, const char* toA) {
  const std::string from = fromA, to = toA;
  if (from.empty()) return *this;
  for (size_t at = textE.find(from); at != std::string::npos; at = textE.find(from, at + to.size())) {
    textE.replace(at, from.size(), to);
  }
  return *this;
}

ert_String& ert_String::remove(char charA) {
  std::erase(textE, charA);
  return *this;
}

bool ert_String::find(const char* textA, int32 startA, int32* positionA) const {
  const size_t at = textE.find(textA, std::max(startA, 0));
  if (at == std::string::npos) return false;
  if (positionA) *positionA = static_cast<int32>(at);
  return true;
}

ert_String ert_String::subString(int32 startA, int32 lengthA) const {
  if (startA < 0 || startA >= length() || lengthA <= 0) return {};
  return textE.substr(startA, lengthA);
}

ert_String& ert_String::toUnixPath() {
  std::replace(textE.begin(), textE.end(), '\\', '/');
  return *this;
}

namespace {

// As the C library reads a number, but without its locale: leading white space and a plus are skipped.
template <class Number>
Number leadingNumber(const std::string& textA) {
  size_t first = std::min(textA.find_first_not_of(" \t\n\v\f\r"), textA.size());
  if (textA[first] == '+') ++first;
  Number number = 0;
  std::from_chars(textA.data() + first, textA.data() + textA.size(), number);
  return number;
}

}  // namespace

int32 ert_String::toInt32() const {
  return static_cast<int32>(std::clamp<int64>(leadingNumber<int64>(textE), INT32_MIN, INT32_MAX));
}
float ert_String::toFloat() const { return static_cast<float>(toDouble()); }
double ert_String::toDouble() const { return leadingNumber<double>(textE); }
