#pragma once

#include "foundation/ert/String.h"
#include "foundation/ert/TmplArr.h"
#include "foundation/ert/TmplPtr.h"
#include "foundation/esm/InStream.h"
#include "foundation/esm/OutStream.h"

// Reads a file through a window of at most 16384 bytes.
class esm_InFStream : public esm_InStream {
 public:
  // Opens the file; backslashes in the name are slashes. Throws esm_NotFoundError, esm_AccessError, esm_HandleError or
  // esm_Error.
  esm_InFStream(const ert_String& fileA, esm_IOType ioTypeA) { open(fileA, ioTypeA); }
  // Reads an open descriptor of a file and leaves it open.
  esm_InFStream(int32 fdA, esm_IOType ioTypeA) { attach(fdA, false, ioTypeA); }
  ~esm_InFStream() override { close(); }

  void open(const ert_String& fileA, esm_IOType ioTypeA);
  void close();

  bool isOpen() const override { return fdE >= 0; }
  bool eof() override { return tellg() >= lengthE; }
  int64 tellg() override { return bufOffsetE + bufIndexE; }
  int64 seekg(int64 indexA, int32 seekTypeA) override;
  const char* fileName() override { return fileNameE.length() ? fileNameE.c_str() : nullptr; }
  // "." for a file named without a directory.
  const char* directory() override { return fileNameE.length() ? directoryE.c_str() : nullptr; }
  int64 _read(void* bufA, int64 sizeA) override;

 protected:
  int32 _get() override;
  int32 _peek() override;
  void _putBack() override;

 private:
  void attach(int32 fdA, bool ownsFdA, esm_IOType ioTypeA);
  bool inWindow() const { return bufIndexE >= 0 && bufIndexE < bufferE.size(); }
  // Moves the window so that it begins at the position.
  void loadWindow();
  void readAt(int64 offsetA, uint8* bufA, int64 sizeA);

  ert_String fileNameE;
  ert_String directoryE;
  ert_TmplArr<uint8> bufferE;  // the window, which begins at bufOffsetE in the file
  int64 bufOffsetE = 0;
  int64 bufIndexE = 0;  // the position, in the window or outside it
  int64 lengthE = 0;
  int32 fdE = -1;
  bool ownsFdE = false;
};

// Writes to an open descriptor and leaves it open. Positions exist in the binary form only.
class esm_OutFStream : public esm_OutStream {
 public:
  esm_OutFStream(int32 fdA, esm_IOType ioTypeA);
  // Writes what is left; a failure only warns here, so call close() or sync() where it matters.
  ~esm_OutFStream() override;

  void close();

  bool isOpen() const override { return fdE >= 0; }
  // Hands all bytes to the system; throws an esm_Error when it does not take them.
  void sync() override;
  int64 tellp() override;
  int64 length();
  int64 seekp(int64 indexA, int32 seekTypeA) override;
  int64 _write(const void* bufA, int64 sizeA) override;

 protected:
  bool _put(uint8 byteA) override;

 private:
  ert_TmplArr<uint8> bufferE;
  int64 fileLengthE = 0;
  int64 filePosE = 0;  // of the buffer's first byte
  int64 bufFillE = 0;
  int32 fdE = -1;
};

// Whether the process may access the file in the POSIX mode (4: read). Backslashes are slashes.
bool esm_fileAccess(const char* nameA, int32 modeA);

// Empty, after a warning, when the system does not say.
ert_String esm_currentDir();
