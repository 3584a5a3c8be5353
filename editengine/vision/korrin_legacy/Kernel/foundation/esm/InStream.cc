#include "foundation/esm/InStream.h"

#include <strings.h>

#include <algorithm>
#include <bit>
#include <cctype>
#include <charconv>
#include <cstring>
#include <limits>
#include <string>
#include <type_traits>

static_assert(std::endian::native == std::endian::little, "binary streams hold little-endian values");

namespace {

constexpr struct {
  const char* extension;
  esm_IOType ioType;
} kExtensions[] = {
    {"bmp", esm_IO_BMP},   {"ico", esm_IO_BMP}, {"jpg", esm_IO_JPEG}, {"jpeg", esm_IO_JPEG}, {"tif", esm_IO_TIFF},
    {"tiff", esm_IO_TIFF}, {"pgm", esm_IO_PGM}, {"ppm", esm_IO_PPM},  {"png", esm_IO_PNG},   {"pnm", esm_IO_PNM},
    {"tga", esm_IO_TGA},   {"gif", esm_IO_GIF}, {"pcx", esm_IO_PCX},
};

}  // namespace

void esm_InStream::setIOType(esm_IOType ioTypeA) {
  ioTypeE = ioTypeA == esm_IO_DETECT ? detectIOType() : ioTypeA;
  lineE = 0;
}

esm_IOType esm_InStream::detectIOType() {
  legacyBinaryE = false;
  if (const char* const name = fileName()) {
    const char* const point = std::strrchr(name, '.');
    for (const auto& [extension, ioType] : kExtensions) {
      if (point && !strcasecmp(point + 1, extension)) return ioType;
    }
  }
  uint8 bytes[7] = {};
  const int64 size = _peek(bytes, sizeof bytes);
  if (size == 0) return esm_IO_TEXT;
  if (bytes[0] == 0) return esm_IOType(bytes[1]);  // a class identity, which names the type of its stream
  if (bytes[0] <= 3) {
    legacyBinaryE = true;
    return esm_IOType(bytes[0] + 2);
  }
  if (!std::memcmp(bytes, "II*\0", 4) || !std::memcmp(bytes, "MM\0*", 4)) return esm_IO_TIFF;
  if (size == 7 && bytes[0] == 'B' && bytes[1] == 'M' && bytes[6] == 0) return esm_IO_BMP;
  return esm_IO_TEXT;
}

uint8 esm_InStream::get() {
  const int32 byte = _get();
  gotNothingE = byte < 0;
  if (byte == '\n') ++lineE;
  return static_cast<uint8>(std::max(byte, 0));
}

uint8 esm_InStream::peek() { return static_cast<uint8>(std::max(_peek(), 0)); }

int64 esm_InStream::_peek(void* bufA, int64 sizeA) {
  const int64 position = tellg();
  const int64 size = _read(bufA, sizeA);
  seekg(position, esm_SEEK_START);
  return size;
}

void esm_InStream::putBack(uint8 byteA) {
  if (gotNothingE) {
    gotNothingE = false;
    return;
  }
  if (byteA == '\n') --lineE;
  _putBack();
}

int64 esm_InStream::remaining() {
  const int64 position = tellg();
  const int64 end = seekg(0, esm_SEEK_END);
  seekg(position, esm_SEEK_START);
  return end - position;
}

void esm_InStream::reset(const Mark& markA) {
  seekg(markA.position, esm_SEEK_START);
  lineE = markA.line;
  gotNothingE = false;
}

void esm_InStream::skipBlanks() {
  for (uint8 next = peek(); next == ' ' || next == '\t'; next = peek()) get();
}

void esm_InStream::skipSpace() {
  for (uint8 next = peek(); next == ' ' || next == '\t' || next == '\n' || next == '\r'; next = peek()) get();
}

void esm_InStream::skipWhiteSpace() {
  for (skipSpace(); peek() == '#'; skipSpace()) {
    while (peek() != '\n' && !eof()) get();
  }
}

bool esm_InStream::check(const char* literalA) {
  if (!literalA) return true;
  skipWhiteSpace();
  const Mark start = mark();
  for (const char* next = literalA; *next; ++next) {
    if (get() != static_cast<uint8>(*next)) {
      reset(start);
      return false;
    }
  }
  return true;
}

bool esm_InStream::peekCheck(const char* literalA) {
  skipWhiteSpace();
  const Mark start = mark();
  const bool found = check(literalA);
  reset(start);
  return found;
}

void esm_InStream::expect(const char* literalA) {
  if (check(literalA)) return;
  std::string found;
  while (found.size() < 63 && peek() && peek() != '\r' && peek() != '\n') found += get();
  error("reading  '%s'\nexpected '%s'", found.c_str(), literalA);
}

bool esm_InStream::atEnd() {
  if (isText()) skipWhiteSpace();
  return eof() || (isText() && peek() == 0);
}

void esm_InStream::readBoolAscii(bool& boolA) {
  constexpr struct {
    const char* word;
    bool value;
  } kWords[] = {{"0", false}, {"1", true}, {"TRUE", true}, {"true", true}, {"FALSE", false}, {"false", false}};
  for (const auto& [word, value] : kWords) {
    if (check(word)) {
      boolA = value;
      return;
    }
  }
  throw esm_Error("bool esm_InStream::readBoolAscii( bool& boolA ): could not read boolean from stream");
}

// A number in text: an optional sign; digits, or 0x and hexadecimal digits; for floating-point numbers a fraction; an
// exponent. Missing digits count as 0: what should follow the number then fails.

bool esm_InStream::readNegative() {
  skipWhiteSpace();
  const uint8 sign = peek();
  if (sign == '+' || sign == '-') get();
  return sign == '-';
}

// Takes the 0x of a hexadecimal number, or a decimal number's first 0.
bool esm_InStream::readHexadecimalMark() {
  if (peek() != '0') return false;
  get();
  if (std::tolower(peek()) != 'x') return false;
  get();
  return true;
}

uint64 esm_InStream::readHexadecimal() {
  uint64 value = 0;
  while (std::isxdigit(peek())) {
    const uint8 digit = get();
    value = value * 16 + (std::isdigit(digit) ? digit - '0' : std::tolower(digit) - 'a' + 10);
  }
  return value;
}

int32 esm_InStream::readExponent() {
  if (std::tolower(peek()) != 'e') return 0;
  get();
  const bool negative = readNegative();
  int32 exponent = 0;
  while (std::isdigit(peek())) exponent = std::min(exponent * 10 + (get() - '0'), 100000);
  return negative ? -exponent : exponent;
}

// Without its sign, in 64 bits that wrap.
uint64 esm_InStream::readInteger() {
  uint64 value = 0;
  if (readHexadecimalMark()) {
    value = readHexadecimal();
  } else {
    while (std::isdigit(peek())) value = value * 10 + (get() - '0');
  }
  int32 exponent = std::min(readExponent(), 64);  // 10 to the 64th is 0 in 64 bits
  if (exponent < 0) return 0;
  while (exponent-- > 0) value *= 10;
  return value;
}

double esm_InStream::readFloatingPoint() {
  const double sign = readNegative() ? -1 : 1;
  if (readHexadecimalMark()) return sign * static_cast<double>(readHexadecimal());
  // The number is 0.digits x 10^exponent.
  std::string digits;
  int32 exponent = 0;
  for (; std::isdigit(peek()); get()) {
    if (digits.empty() && peek() == '0') continue;
    digits += peek();
    ++exponent;
  }
  if (peek() == '.') {
    for (get(); std::isdigit(peek()); get()) {
      if (digits.empty() && peek() == '0') {
        --exponent;
      } else {
        digits += peek();
      }
    }
  }
  exponent += readExponent();
  if (digits.empty()) return sign * 0.0;
  const std::string text = "0." + digits + "e" + std::to_string(exponent);
  double value = 0;
  if (std::from_chars(text.data(), text.data() + text.size(), value).ec == std::errc::result_out_of_range) {
    value = exponent > 0 ? std::numeric_limits<double>::infinity() : 0;
  }
  return sign * value;
}

template <class Number>
void esm_InStream::readNumber(Number& numberA, const char* typeA) {
  if (!isText()) {
    Number number;
    if (_read(&number, sizeof number) != sizeof number) {
      error("void esm_InStream::read( %s& %sA ): could not read binary value", typeA, typeA);
    }
    numberA = number;
  } else if constexpr (std::is_floating_point_v<Number>) {
    numberA = static_cast<Number>(readFloatingPoint());
  } else {
    const bool negative = readNegative();
    if (negative && std::is_unsigned_v<Number>) {
      numberA = 0;  // its digits stay
      return;
    }
    const uint64 value = readInteger();
    numberA = static_cast<Number>(negative ? 0 - value : value);
  }
}

void esm_InStream::read(uint8& uint8A) { readNumber(uint8A, "uint8"); }
void esm_InStream::read(int8& int8A) { readNumber(int8A, "int8"); }
void esm_InStream::read(uint16& uint16A) { readNumber(uint16A, "uint16"); }
void esm_InStream::read(int16& int16A) { readNumber(int16A, "int16"); }
void esm_InStream::read(uint32& uint32A) { readNumber(uint32A, "uint32"); }
void esm_InStream::read(int32& int32A) { readNumber(int32A, "int32"); }
void esm_InStream::read(int64& int64A) { readNumber(int64A, "int64"); }
void esm_InStream::read(float& floatA) { readNumber(floatA, "float"); }
void esm_InStream::read(double& doubleA) { readNumber(doubleA, "double"); }

void esm_InStream::read(bool& boolA) {
  if (isText()) {
    readBoolAscii(boolA);
    return;
  }
  uint8 byte = 0;
  readNumber(byte, "bool");
  boolA = byte != 0;
}

void esm_InStream::read(void* bufA, int64 typeSizeA, int64 sizeA) {
  if (_read(bufA, typeSizeA * sizeA) != typeSizeA * sizeA) {
    error("void esm_InStream::read( void* bufA, int64 typeSizeA, int64 sizeA ): could not read binary value");
  }
}

int32 esm_InStream::readCount(int64 elementSizeA) {
  int32 count = 0;
  read(count);
  if (count < 0 || count * (isText() ? 1 : elementSizeA) > remaining()) {
    error("int32 esm_InStream::readCount( int64 elementSizeA ): '%i' elements do not fit into the data", count);
  }
  return count;
}

void esm_InStream::error(const char* formatA, ...) {
  va_list args;
  va_start(args, formatA);
  const std::string reason = ert_format(formatA, args);
  va_end(args);
  constexpr char kTitle[] = "esm_InStream parse error";
  const char* const file = fileName();
  if (isText() && file) throw ert_Error("%s in file '%s', line %i:\n%s\n", kTitle, file, lineE + 1, reason.c_str());
  if (isText()) throw ert_Error("%s in line %i:\n%s\n", kTitle, lineE + 1, reason.c_str());
  if (file) throw ert_Error("%s in file '%s':\n%s\n", kTitle, file, reason.c_str());
  throw ert_Error("%s:\n%s\n", kTitle, reason.c_str());
}
