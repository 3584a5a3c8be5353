#include "foundation/esm/OutStream.h"

#include <charconv>
#include <cstdio>
#include <cstring>
#include <type_traits>

bool esm_OutStream::put(char charA) {
  if (isText()) {
    if (lineStartE && charA != '\n') {
      for (int32 i = 0; i < indentE; ++i) _put('\t');
    }
    lineStartE = charA == '\n';
  }
  return _put(static_cast<uint8>(charA));
}

void esm_OutStream::endl() {
  put('\n');
  sync();
}

void esm_OutStream::write(const char* textA) {
  for (const char* next = textA; *next; ++next) {
    if (!put(*next)) {
      throw ert_Error("void esm_OutStream::write( const char* stringA ): could not write string '%s'", textA);
    }
  }
}

template <class Number>
void esm_OutStream::writeNumber(Number numberA, const char* signatureA) {
  if (!isText()) {
    if (_write(&numberA, sizeof numberA) != sizeof numberA) throw ert_Error("%s", signatureA);
    return;
  }
  char text[32];
  std::to_chars_result end;
  if constexpr (std::is_floating_point_v<Number>) {
    // As "%g" prints, whatever the process's locale says.
    end = std::to_chars(text, std::end(text), double(numberA), std::chars_format::general, 6);
  } else {
    end = std::to_chars(text, std::end(text), numberA);
  }
  *end.ptr = 0;
  write(text);
}

void esm_OutStream::write(bool boolA) {
  if (isText()) {
    write(boolA ? "true" : "false");
  } else {
    writeNumber(uint8(boolA), "void esm_OutStream::write( bool boolA ): could not write binary value");
  }
}

void esm_OutStream::write(uint8 uint8A) {
  writeNumber(uint8A, "void esm_OutStream::write( uint8 uint8A ): could not write uint8");
}
void esm_OutStream::write(int8 int8A) {
  writeNumber(int8A, "void esm_OutStream::write( int8 int8A ): could not write int8");
}
void esm_OutStream::write(uint16 uint16A) {
  writeNumber(uint16A, "void esm_OutStream::write( uint16 uint16A ): could not write binary value");
}
void esm_OutStream::write(int16 int16A) {
  writeNumber(int16A, "void esm_OutStream::write( int16 int16A ): could not write binary value");
}
void esm_OutStream::write(uint32 uint32A) {
  writeNumber(uint32A, "void esm_OutStream::write( uint32 uint32A ): could not write binary value");
}
void esm_OutStream::write(int32 int32A) {
  writeNumber(int32A, "void esm_OutStream::write( int32 int32A ): could not write binary value");
}
void esm_OutStream::write(int64 int64A) {
  writeNumber(int64A, "void esm_OutStream::write( int64 int64A ): could not write binary value");
}
void esm_OutStream::write(float floatA) {
  writeNumber(floatA, "void esm_OutStream::write( float floatA ): could not write binary value");
}
void esm_OutStream::write(double doubleA) {
  writeNumber(doubleA, "void esm_OutStream::write( double doubleA ): could not write binary value");
}

void esm_OutStream::writeHex(uint32 uint32A) {
  if (isText()) {
    char text[16];
    std::snprintf(text, sizeof text, "0X%X", uint32A);
    write(text);
  } else {
    writeNumber(uint32A, "void esm_OutStream::writeHex( uint32 uint32A ): could not write binary value");
  }
}

void esm_OutStream::write(const void* bufA, int64 typeSizeA, int64 sizeA) {
  if (_write(bufA, typeSizeA * sizeA) != typeSizeA * sizeA) {
    throw ert_Error(
        "void esm_OutStream::write( const void* bufA, int64 typeSizeA, int64 sizeA ): could not write binary value");
  }
}
