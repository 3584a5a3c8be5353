#pragma once

#include <vector>

#include "foundation/esm/InStream.h"
#include "foundation/esm/OutStream.h"

// Reads a block of memory that stays the caller's and must outlive the stream.
class esm_InMemStream : public esm_InStream {
 public:
  esm_InMemStream(const void* blockA, int64 sizeA, esm_IOType ioTypeA) { open(blockA, sizeA, ioTypeA); }

  bool open(const void* blockA, int64 sizeA, esm_IOType ioTypeA);
  void close();

  bool isOpen() const override { return blockPtrE != nullptr; }
  bool eof() override { return posE >= sizeE; }
  int64 tellg() override { return posE; }
  int64 seekg(int64 indexA, int32 seekTypeA) override;
  int64 _read(void* bufA, int64 sizeA) override;

 protected:
  int32 _get() override;
  int32 _peek() override;

 private:
  const uint8* blockPtrE = nullptr;
  int64 sizeE = 0;
  int64 posE = 0;
};

// Collects what is written in memory.
class esm_OutMemStream : public esm_OutStream {
 public:
  explicit esm_OutMemStream(esm_IOType ioTypeA) : esm_OutStream(ioTypeA) {}

  void close();

  // All bytes in one block, valid until more is written.
  const uint8* data() const { return bytesE.data(); }
  int64 size() const { return static_cast<int64>(bytesE.size()); }

  bool isOpen() const override { return openE; }
  int64 tellp() override { return size(); }
  // Throws an ert_NotImplementedError.
  int64 seekp(int64 indexA, int32 seekTypeA) override;
  int64 _write(const void* bufA, int64 sizeA) override;

 protected:
  bool _put(uint8 byteA) override;

 private:
  std::vector<uint8> bytesE;
  bool openE = true;
};
