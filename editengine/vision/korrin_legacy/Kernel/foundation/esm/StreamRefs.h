#pragma once

#include "foundation/ert/TmplPtr.h"
#include "foundation/esm/InStream.h"
#include "foundation/esm/OutStream.h"

// Streams that forward to another one: the stream attached to them, or a text stream on their default descriptor, which
// opens when it is first needed. Without either, each operation throws an esm_Error. Copies share the attached stream.

class esm_InStreamRef : public esm_InStream {
 public:
  static constexpr int32 kNone = 1;  // standard output, which nobody reads

  explicit esm_InStreamRef(int32 defaultFdA = kNone);
  explicit esm_InStreamRef(const ert_TmplPtr<esm_InStream>& streamPtrA);
  esm_InStreamRef(const esm_InStreamRef& refA) : esm_InStreamRef() { *this = refA; }
  esm_InStreamRef& operator=(const esm_InStreamRef& refA);

  bool isOpen() const override { return defaultFdE != kNone || (streamPtrE && streamPtrE->isOpen()); }
  bool eof() override { return streamPtrE && streamPtrE->eof(); }
  int64 tellg() override;
  int64 seekg(int64 indexA, int32 seekTypeA) override;
  int64 _read(void* bufA, int64 sizeA) override;

 protected:
  int32 _get() override;
  int32 _peek() override;

 private:
  esm_InStream& stream(const char* signatureA);

  ert_TmplPtr<esm_InStream> streamPtrE;
  int32 defaultFdE = kNone;
};

class esm_OutStreamRef : public esm_OutStream {
 public:
  static constexpr int32 kNone = 3;  // 0, 1 and 2 are the standard streams

  explicit esm_OutStreamRef(int32 defaultFdA = kNone) : defaultFdE(defaultFdA) {}
  explicit esm_OutStreamRef(const ert_TmplPtr<esm_OutStream>& streamPtrA);
  esm_OutStreamRef(const esm_OutStreamRef& refA) : esm_OutStreamRef() { *this = refA; }
  esm_OutStreamRef& operator=(const esm_OutStreamRef& refA);

  bool isOpen() const override { return defaultFdE != kNone || (streamPtrE && streamPtrE->isOpen()); }
  void sync() override;
  int64 tellp() override;
  int64 seekp(int64 indexA, int32 seekTypeA) override;
  const char* fileName() override { return streamPtrE ? streamPtrE->fileName() : nullptr; }
  const char* directory() override { return streamPtrE ? streamPtrE->directory() : nullptr; }
  int64 _write(const void* bufA, int64 sizeA) override;

 protected:
  bool _put(uint8 byteA) override;

 private:
  esm_OutStream& stream(const char* signatureA);

  ert_TmplPtr<esm_OutStream> streamPtrE;
  int32 defaultFdE;
};
