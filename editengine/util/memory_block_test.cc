#include "util/memory_block.h"

#include <gtest/gtest.h>
#include <stdint.h>
#include <string.h>

namespace {

TEST(MemoryBlockTest, HasRoomForWhatWasAskedFor) {
  constexpr size_t kHugePage = 2 << 20;
  for (const size_t size :
       {size_t{0}, size_t{100}, kHugePage - 33, kHugePage - 32, kHugePage, 3 * kHugePage - 32, 3 * kHugePage - 31}) {
    SCOPED_TRACE(size);
    void* const block = AllocateBlock(size);
    ASSERT_NE(block, nullptr);
    EXPECT_EQ(reinterpret_cast<uintptr_t>(block) % 32, 0u);
    memset(block, 1, size);
    EXPECT_EQ(BlockSize(block), size);
    FreeBlock(block);
  }
  FreeBlock(nullptr);
  EXPECT_EQ(AllocateBlock(SIZE_MAX), nullptr);
}

}  // namespace
