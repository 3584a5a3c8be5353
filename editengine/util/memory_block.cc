#include "util/memory_block.h"

#include <stdint.h>
#include <stdlib.h>
#include <sys/mman.h>

namespace {

// Before each block: its size. Keeps the block on a 32-byte boundary.
constexpr size_t kHeader = 32;
constexpr size_t kHugePage = 2 << 20;

size_t WholeHugePages(size_t size) { return (size + kHugePage - 1) / kHugePage * kHugePage; }

void* Map(size_t size) {
  // One page more, to begin where a huge page can.
  const size_t room = WholeHugePages(size);
  void* const mapping = mmap(nullptr, room + kHugePage, PROT_READ | PROT_WRITE, MAP_PRIVATE | MAP_ANONYMOUS, -1, 0);
  if (mapping == MAP_FAILED) return nullptr;
  const size_t before = -reinterpret_cast<uintptr_t>(mapping) % kHugePage;
  uint8_t* const start = static_cast<uint8_t*>(mapping) + before;
  if (before > 0) munmap(mapping, before);
  munmap(start + room, kHugePage - before);
  // A wish, which not every system knows. The last page stays small when it is only needed in part.
  madvise(start, size / kHugePage * kHugePage, MADV_HUGEPAGE);
  return start;
}

}  // namespace

void* AllocateBlock(size_t size) {
  if (size > SIZE_MAX - 3 * kHugePage) return nullptr;
  void* start = nullptr;
  if (size + kHeader >= kHugePage) {
    start = Map(size + kHeader);
  } else if (posix_memalign(&start, kHeader, size + kHeader) != 0) {
    return nullptr;
  }
  if (!start) return nullptr;
  *static_cast<size_t*>(start) = size;
  return static_cast<uint8_t*>(start) + kHeader;
}

void FreeBlock(void* block) {
  if (!block) return;
  void* const start = static_cast<uint8_t*>(block) - kHeader;
  const size_t size = BlockSize(block) + kHeader;
  if (size >= kHugePage) {
    munmap(start, WholeHugePages(size));
  } else {
    free(start);
  }
}

size_t BlockSize(const void* block) {
  return *reinterpret_cast<const size_t*>(static_cast<const uint8_t*>(block) - kHeader);
}
