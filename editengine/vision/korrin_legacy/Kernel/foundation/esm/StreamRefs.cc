#include "foundation/esm/StreamRefs.h"

#include "foundation/esm/FileStreams.h"

namespace {

// The attached stream; a file stream on the default descriptor when there is none yet.
template <class FileStream, class Stream>
Stream& attached(ert_TmplPtr<Stream>& streamPtrA, int32 fdA, int32 noneA, const char* signatureA) {
  if (!streamPtrA) {
    if (fdA == noneA) {
      throw esm_Error("%s: no output stream attached (forgot to initialize library ?)", signatureA);
    }
    streamPtrA = ert_make<FileStream>(fdA, esm_IO_TEXT);
  }
  return *streamPtrA;
}

}  // namespace

esm_InStreamRef::esm_InStreamRef(int32 defaultFdA) : defaultFdE(defaultFdA) { setIOType(esm_IO_TEXT); }

esm_InStreamRef::esm_InStreamRef(const ert_TmplPtr<esm_InStream>& streamPtrA) : streamPtrE(streamPtrA) {
  setIOType(streamPtrE ? streamPtrE->ioType() : esm_IO_TEXT);
}

esm_InStreamRef& esm_InStreamRef::operator=(const esm_InStreamRef& refA) {
  streamPtrE = refA.streamPtrE;
  defaultFdE = refA.defaultFdE;
  setIOType(refA.ioType());
  return *this;
}

esm_InStream& esm_InStreamRef::stream(const char* signatureA) {
  return attached<esm_InFStream>(streamPtrE, defaultFdE, kNone, signatureA);
}

int64 esm_InStreamRef::tellg() { return stream("int64 esm_InStreamRef::tellg()").tellg(); }

int64 esm_InStreamRef::seekg(int64 indexA, int32 seekTypeA) {
  return stream("int64 esm_InStreamRef::seekg( int64 indexA, int32 seekTypeA )").seekg(indexA, seekTypeA);
}

int64 esm_InStreamRef::_read(void* bufA, int64 sizeA) {
  return stream("int64 esm_InStreamRef::_read( void* bufA, int64 sizeA )")._read(bufA, sizeA);
}

int32 esm_InStreamRef::_get() {
  esm_InStream& in = stream("uint8 esm_InStreamRef::_get()");
  return in.eof() ? -1 : in.get();
}

int32 esm_InStreamRef::_peek() {
  esm_InStream& in = stream("uint8 esm_InStreamRef::_peek()");
  return in.eof() ? -1 : in.peek();
}

esm_OutStreamRef::esm_OutStreamRef(const ert_TmplPtr<esm_OutStream>& streamPtrA)
    : esm_OutStream(streamPtrA ? streamPtrA->ioType() : esm_IO_TEXT), streamPtrE(streamPtrA), defaultFdE(kNone) {}

esm_OutStreamRef& esm_OutStreamRef::operator=(const esm_OutStreamRef& refA) {
  streamPtrE = refA.streamPtrE;
  defaultFdE = refA.defaultFdE;
  setIOType(refA.ioType());
  return *this;
}

esm_OutStream& esm_OutStreamRef::stream(const char* signatureA) {
  return attached<esm_OutFStream>(streamPtrE, defaultFdE, kNone, signatureA);
}

void esm_OutStreamRef::sync() { stream("void esm_OutStreamRef::sync()").sync(); }

int64 esm_OutStreamRef::tellp() { return stream("int64 esm_OutStreamRef::tellp()").tellp(); }

int64 esm_OutStreamRef::seekp(int64 indexA, int32 seekTypeA) {
  return stream("int64 esm_OutStreamRef::seekp( int64 indexA, int32 seekTypeA )").seekp(indexA, seekTypeA);
}

int64 esm_OutStreamRef::_write(const void* bufA, int64 sizeA) {
  return stream("int64 esm_OutStreamRef::_write( const void* bufA, int64 typeSizeA, int64 sizeA )")._write(bufA, sizeA);
}

bool esm_OutStreamRef::_put(uint8 byteA) {
  return stream("bool esm_OutStreamRef::_put( uint8 byteA )").put(static_cast<char>(byteA));
}
