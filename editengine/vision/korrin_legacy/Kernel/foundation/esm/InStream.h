#pragma once

#include "foundation/ert/RefCounter.h"
#include "foundation/esm/Error.h"
#include "foundation/esm/IOType.h"

// A source of kernel objects and values, in one of two forms:
//   text    numbers, words and labels, with free white space and '#' comments before each of them;
//   binary  the same values in the same order without labels, little-endian, each in its own width.
// What cannot be read throws an ert_Error that names the file and the line. Past the end of the data, bytes are 0.
class esm_InStream : public ert_RefCounter {
 public:
  esm_InStream(const esm_InStream&) = delete;
  esm_InStream& operator=(const esm_InStream&) = delete;

  esm_IOType ioType() const { return ioTypeE; }
  bool isText() const { return ioTypeE == esm_IO_TEXT; }
  // The data was found to begin with byte 1, 2 or 3, as the older binary forms do.
  bool isLegacyBinary() const { return legacyBinaryE; }
  // esm_IO_DETECT looks at the file name's extension, then at the first bytes.
  void setIOType(esm_IOType ioTypeA);

  virtual bool isOpen() const = 0;
  virtual bool eof() = 0;
  virtual int64 tellg() = 0;
  // Moves to the position, at least 0 and at most the end of the data, and returns it.
  virtual int64 seekg(int64 indexA, int32 seekTypeA) = 0;
  // Null when the stream has no file.
  virtual const char* fileName() { return nullptr; }
  virtual const char* directory() { return nullptr; }

  // Bytes as they are, in either form. Blocks return how many bytes there were.
  uint8 get();
  uint8 peek();
  virtual int64 _read(void* bufA, int64 sizeA) = 0;
  int64 _peek(void* bufA, int64 sizeA);
  // Steps back over the byte that get() gave last.
  void putBack(uint8 byteA);
  // The number of bytes that follow.
  int64 remaining();

  // A place to come back to.
  struct Mark {
    int64 position;
    int32 line;
  };
  Mark mark() { return {tellg(), lineE}; }
  void reset(const Mark& markA);

  void skipBlanks();      // blanks and tabs
  void skipSpace();       // and line ends
  void skipWhiteSpace();  // and '#' comments

  // Takes the literal when it comes next after white space, else leaves it.
  bool check(const char* literalA);
  bool peekCheck(const char* literalA);
  void expect(const char* literalA);
  // Whether only white space follows; a zero byte ends text too.
  bool atEnd();

  void read(bool& boolA);
  void read(char& charA) { charA = static_cast<char>(get()); }
  void read(uint8& uint8A);
  void read(int8& int8A);
  void read(uint16& uint16A);
  void read(int16& int16A);
  void read(uint32& uint32A);
  void read(int32& int32A);
  void read(int64& int64A);
  void read(float& floatA);
  void read(double& doubleA);
  void readBoolAscii(bool& boolA);
  // A block of raw elements, all of them.
  void read(void* bufA, int64 typeSizeA, int64 sizeA);
  // The number of elements that follow, each of at least elementSizeA bytes in the binary form. A number that the rest
  // of the data cannot hold is refused, so that nobody allocates for it.
  int32 readCount(int64 elementSizeA = 1);

  // Throws the parse error: the reason with the file's name and the line.
  [[noreturn, gnu::format(printf, 2, 3)]] void error(const char* formatA, ...);

 protected:
  esm_InStream() = default;

  // The next byte, or -1 at the end of the data.
  virtual int32 _get() = 0;
  virtual int32 _peek() = 0;
  virtual void _putBack() { seekg(-1, esm_SEEK_CURRENT); }

 private:
  esm_IOType detectIOType();
  bool readNegative();
  bool readHexadecimalMark();
  uint64 readHexadecimal();
  int32 readExponent();
  uint64 readInteger();
  double readFloatingPoint();
  template <class Number>
  void readNumber(Number& numberA, const char* typeA);

  esm_IOType ioTypeE = esm_IO_DETECT;
  bool legacyBinaryE = false;
  bool gotNothingE = false;  // the last get() met the end: there is no byte to put back
  int32 lineE = 0;
};

// Objects and small values read themselves.
template <class Type>
concept esm_ReadsItself = requires(esm_InStream& inA, Type& valueA) {
  valueA.read(inA);
};

template <class Type>
concept esm_Readable = esm_ReadsItself<Type> || requires(esm_InStream& inA, Type& valueA) {
  inA.read(valueA);
};

template <esm_Readable Type>
esm_InStream& operator>>(esm_InStream& inA, Type& valueA) {
  if constexpr (esm_ReadsItself<Type>) {
    valueA.read(inA);
  } else {
    inA.read(valueA);
  }
  return inA;
}
