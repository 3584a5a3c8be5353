#include "foundation/esm/MemStreams.h"

#include <algorithm>

bool esm_InMemStream::open(const void* blockA, int64 sizeA, esm_IOType ioTypeA) {
  if (!blockA) {
    throw ert_Error(
        "bool esm_InMemStream::open( const void* blockA, int64 sizeA, esm_IOType ioTypeA  ): blockA is NULL");
  }
  blockPtrE = static_cast<const uint8*>(blockA);
  sizeE = std::max<int64>(sizeA, 0);
  posE = 0;
  setIOType(ioTypeA);
  return true;
}

void esm_InMemStream::close() {
  blockPtrE = nullptr;
  sizeE = posE = 0;
}

int32 esm_InMemStream::_get() {
  if (!blockPtrE) throw ert_Error("uint8 esm_InMemStream::_get(): stream is closed");
  return posE < sizeE ? blockPtrE[posE++] : -1;
}

int32 esm_InMemStream::_peek() {
  if (!blockPtrE) throw ert_Error("uint8 esm_InMemStream::_peek(): stream is closed");
  return posE < sizeE ? blockPtrE[posE] : -1;
}

int64 esm_InMemStream::_read(void* bufA, int64 sizeA) {
  const int64 size = std::clamp<int64>(sizeA, 0, sizeE - posE);
  std::copy_n(blockPtrE + posE, size, static_cast<uint8*>(bufA));
  posE += size;
  return size;
}

int64 esm_InMemStream::seekg(int64 indexA, int32 seekTypeA) {
  const int64 from = seekTypeA == esm_SEEK_CURRENT ? posE : seekTypeA == esm_SEEK_END ? sizeE : 0;
  return posE = std::clamp<int64>(from + indexA, 0, sizeE);
}

void esm_OutMemStream::close() {
  bytesE = {};
  openE = false;
}

bool esm_OutMemStream::_put(uint8 byteA) {
  if (!openE) throw ert_Error("bool esm_OutMemStream::_put( uint8 byteA ): stream is closed");
  bytesE.push_back(byteA);
  return true;
}

int64 esm_OutMemStream::_write(const void* bufA, int64 sizeA) {
  if (!openE) throw ert_Error("int64 esm_OutMemStream::_write( const void* bufA, int64 sizeA ): stream is closed");
  const uint8* const bytes = static_cast<const uint8*>(bufA);
  bytesE.insert(bytesE.end(), bytes, bytes + sizeA);
  return sizeA;
}

int64 esm_OutMemStream::seekp(int64, int32) {
  throw ert_NotImplementedError(
      "int64 esm_OutMemStream::seekp( int64, int32 ): the function is not available for output memory stream");
}
