#include "foundation/esm/FileStreams.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <string>
#include <system_error>

namespace {

constexpr int32 kBufferSize = 16384;

[[noreturn]] void throwOpenError(int errorA, const char* nameA) {
  constexpr char kSignature[] = "void esm_InFStream::open( const ert_String& fileA, esm_IOType ioTypeA )";
  switch (errorA) {
    case EACCES:
    case EISDIR:
      throw esm_AccessError("%s: (File '%s') Read permission denied or given path is directory", kSignature, nameA);
    case EMFILE:
      throw esm_HandleError("%s: (File '%s') No more file handles available (too many open files)", kSignature, nameA);
    case ENOENT:
      throw esm_NotFoundError("%s: (File '%s') File not found", kSignature, nameA);
    default:
      throw esm_Error("%s: could not open file '%s'", kSignature, nameA);
  }
}

}  // namespace

void esm_InFStream::open(const ert_String& fileA, esm_IOType ioTypeA) {
  close();
  ert_String path = fileA;
  const int32 fd = ::open(path.toUnixPath().c_str(), O_RDONLY | O_CLOEXEC);
  if (fd < 0) throwOpenError(errno, fileA.c_str());
  struct stat status {};
  if (fstat(fd, &status) == 0 && S_ISDIR(status.st_mode)) {
    ::close(fd);
    throwOpenError(EISDIR, fileA.c_str());
  }
  fileNameE = path;
  const size_t slash = path.string().rfind('/');
  directoryE = slash == std::string::npos ? "." : path.string().substr(0, std::max<size_t>(slash, 1));
  attach(fd, true, ioTypeA);
}

void esm_InFStream::attach(int32 fdA, bool ownsFdA, esm_IOType ioTypeA) {
  fdE = fdA;
  ownsFdE = ownsFdA;
  struct stat status {};
  if (fstat(fdE, &status) == 0) lengthE = status.st_size;
  try {
    setIOType(ioTypeA);
  } catch (...) {
    close();
    throw;
  }
}

void esm_InFStream::close() {
  if (fdE >= 0 && ownsFdE) ::close(fdE);
  fdE = -1;
  fileNameE.clear();
  directoryE.clear();
  bufferE.clear();
  bufOffsetE = bufIndexE = lengthE = 0;
}

int64 esm_InFStream::seekg(int64 indexA, int32 seekTypeA) {
  const int64 from = seekTypeA == esm_SEEK_CURRENT ? tellg() : seekTypeA == esm_SEEK_END ? lengthE : 0;
  bufIndexE = std::clamp<int64>(from + indexA, 0, lengthE) - bufOffsetE;
  return tellg();
}

void esm_InFStream::readAt(int64 offsetA, uint8* bufA, int64 sizeA) {
  while (sizeA > 0) {
    const int64 size = pread(fdE, bufA, sizeA, offsetA);
    if (size < 0 && errno == EINTR) continue;
    if (size <= 0) {
      throw ert_Error(
          "bool esm_InFStream::setBuffer( int64 bufOffsetA, int64 bufIndexA, int64 bufSizeA ): file is inconsistent");
    }
    bufA += size;
    sizeA -= size;
    offsetA += size;
  }
}

void esm_InFStream::loadWindow() {
  const int64 position = tellg();
  bufferE.size(static_cast<int32>(std::min<int64>(lengthE - position, kBufferSize)));
  bufOffsetE = position;
  bufIndexE = 0;
  readAt(position, bufferE.data(), bufferE.size());
}

int32 esm_InFStream::_peek() {
  if (eof()) return -1;
  if (!inWindow()) loadWindow();
  return bufferE[bufIndexE];
}

int32 esm_InFStream::_get() {
  const int32 byte = _peek();
  if (byte >= 0) ++bufIndexE;
  return byte;
}

int64 esm_InFStream::_read(void* bufA, int64 sizeA) {
  uint8* const bytes = static_cast<uint8*>(bufA);
  const int64 size = std::clamp<int64>(sizeA, 0, lengthE - tellg());
  if (size > kBufferSize) {
    readAt(tellg(), bytes, size);
  } else if (size > 0) {
    // Small values come by the thousand: the window moves on, so that few of them cost a call of the system.
    if (!inWindow() || bufIndexE + size > bufferE.size()) loadWindow();
    std::copy_n(bufferE.data() + bufIndexE, size, bytes);
  }
  bufIndexE += size;
  return size;
}

void esm_InFStream::_putBack() {
  if (!isOpen()) throw ert_Error("void esm_InFStream::_putBack( uint8 /*byteA*/ ): file is closed");
  if (lengthE == 0) throw ert_Error("void esm_InFStream::_putBack( uint8 /*byteA*/ ): file length is zero");
  seekg(-1, esm_SEEK_CURRENT);
}

esm_OutFStream::esm_OutFStream(int32 fdA, esm_IOType ioTypeA)
    : esm_OutStream(ioTypeA), bufferE(kBufferSize), fdE(fdA) {}

esm_OutFStream::~esm_OutFStream() {
  try {
    close();
  } catch (const ert_Error& error) {
    ert_warning("esm_OutFStream::~esm_OutFStream(): %s", error.message());
  }
}

void esm_OutFStream::close() {
  if (!isOpen()) return;
  sync();
  fdE = -1;
  bufferE.clear();
}

void esm_OutFStream::sync() {
  for (int64 done = 0; done < bufFillE;) {
    const int64 size = ::write(fdE, bufferE.data() + done, bufFillE - done);
    if (size < 0 && errno == EINTR) continue;
    if (size <= 0) {
      const std::string reason = std::generic_category().message(errno);
      bufFillE = 0;  // or the destructor would fail on the same bytes
      throw esm_Error("void esm_OutFStream::sync(): could not write to file: %s", reason.c_str());
    }
    done += size;
  }
  filePosE += bufFillE;
  fileLengthE = std::max(fileLengthE, filePosE);
  bufFillE = 0;
}

bool esm_OutFStream::_put(uint8 byteA) {
  if (!isOpen()) throw ert_Error("bool esm_OutFStream::_put( uint8 byteA ): file is closed");
  if (bufFillE == kBufferSize) sync();
  bufferE[bufFillE++] = byteA;
  return true;
}

int64 esm_OutFStream::_write(const void* bufA, int64 sizeA) {
  if (!isOpen()) throw ert_Error("int64 esm_OutFStream::_write( const void* bufA, int64 sizeA ): file is closed");
  const uint8* const bytes = static_cast<const uint8*>(bufA);
  for (int64 done = 0; done < sizeA;) {
    if (bufFillE == kBufferSize) sync();
    const int64 size = std::min(sizeA - done, kBufferSize - bufFillE);
    std::copy_n(bytes + done, size, bufferE.data() + bufFillE);
    bufFillE += size;
    done += size;
  }
  return sizeA;
}

int64 esm_OutFStream::tellp() {
  if (isText()) {
    throw ert_NotImplementedError("int64 esm_OutFStream::tell(): function is not available in ascii mode");
  }
  return filePosE + bufFillE;
}

int64 esm_OutFStream::length() {
  if (isText()) {
    throw ert_NotImplementedError("int64 esm_OutFStream::length(): function is not available in ascii mode");
  }
  return std::max(filePosE + bufFillE, fileLengthE);
}

int64 esm_OutFStream::seekp(int64 indexA, int32 seekTypeA) {
  if (isText()) {
    throw ert_NotImplementedError(
        "int64 esm_OutFStream::seek( int64 indexA, int32 seekTypeA ): function is not available in ascii mode");
  }
  const int64 from = seekTypeA == esm_SEEK_CURRENT ? tellp() : seekTypeA == esm_SEEK_END ? length() : 0;
  const int64 index = from + indexA;
  if (index < 0 || index > length()) {
    throw esm_BoundsError(
        "void esm_OutFStream::setBuffer( int64 indexA ): attempt to set write index '%i' beyond file boundaries "
        "[0,%i]",
        int32(index), int32(length()));
  }
  sync();
  if (lseek(fdE, index, SEEK_SET) < 0) {
    throw esm_Error("void esm_OutFStream::setBuffer( int64 indexA ): could not set write pointer");
  }
  return filePosE = index;
}

bool esm_fileAccess(const char* nameA, int32 modeA) {
  return access(ert_String(nameA).toUnixPath().c_str(), modeA) == 0;
}

ert_String esm_currentDir() {
  std::string path(32, 0);
  while (!getcwd(path.data(), path.size())) {
    if (errno != ERANGE) {
      ert_warning("ert_String esm_currentDir(): cannot determine current directory");
      return {};
    }
    path.resize(2 * path.size());
  }
  return path;
}
