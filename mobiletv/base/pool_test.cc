#include "mobiletv/base/pool.h"

#include <gtest/gtest.h>
#include <string.h>

#include <algorithm>
#include <random>
#include <set>
#include <vector>

#include "mobiletv/base/mem_manager.h"
#include "mobiletv/base/vector.h"

namespace {

struct Block {
  uint8_t* bytes;
  uint32_t size;
  int group;
  uint8_t mark;  // what all its bytes are set to
};

bool all_bytes_are(const uint8_t* bytes, uint32_t size, uint8_t value) {
  return std::all_of(bytes, bytes + size, [=](uint8_t byte) { return byte == value; });
}

#ifndef __SANITIZE_ADDRESS__
// The free blocks of each class as offsets.
std::vector<std::set<uint32_t>> free_blocks(const MemManager& manager) {
  std::vector<std::set<uint32_t>> blocks(MemManager::kLargestClass + 1);
  for (int c = 0; c <= MemManager::kLargestClass; ++c) {
    const MemCell* ring = manager.free_blocks(c);
    for (const MemCell* cell = ring->next; cell != ring; cell = cell->next) {
      EXPECT_EQ(cell->class_word, static_cast<uint32_t>(c));
      blocks[c].insert(manager.offset(cell));
    }
  }
  return blocks;
}

TEST(MemManagerTest, BeginsWithOneBlockOfEachClassEndToEnd) {
  const MemManager manager;
  const auto blocks = free_blocks(manager);
  for (int c = MemManager::kSmallestClass; c <= MemManager::kLargestClass; ++c) {
    EXPECT_EQ(blocks[c], std::set<uint32_t>{1u << c});
  }
}
#else
TEST(PoolTest, TheSanitizerSeesEveryByteOutsideABlock) {
  auto* bytes = static_cast<volatile uint8_t*>(pool_alloc(nullptr, 21));
  bytes[20] = 1;
  EXPECT_DEATH(bytes[21] = 1, "AddressSanitizer");
  bytes = static_cast<volatile uint8_t*>(pool_realloc(nullptr, const_cast<uint8_t*>(bytes), 22));
  bytes[21] = 1;
  mm_free(const_cast<uint8_t*>(bytes));
  EXPECT_DEATH(bytes[0] = 1, "AddressSanitizer");
}
#endif

// Blocks never overlap (each keeps its own bytes), come zeroed and aligned, keep their contents when they grow, and end
// with their group; afterwards all free memory has grown together again.
TEST(PoolTest, BehavesLikeAPlainModel) {
#ifndef __SANITIZE_ADDRESS__
  const auto before = free_blocks(mem_manager);
#endif
  std::mt19937 random(1);
  std::vector<Block> blocks;
  int groups = 0;
  const auto check = [](const Block& block) { ASSERT_TRUE(all_bytes_are(block.bytes, block.size, block.mark)); };
  const auto remove = [&](size_t i) {
    blocks[i] = blocks.back();
    blocks.pop_back();
  };
  for (int step = 0; step < 100000; ++step) {
    const int action = random() % 100;
    const uint32_t size = random() % (1u << random() % 17);
    const size_t any = blocks.empty() ? 0 : random() % blocks.size();
    if (blocks.size() < 20 || (action < 50 && blocks.size() < 400)) {
      const bool joins = !blocks.empty() && action % 2 == 0;
      Block made = {nullptr, size, joins ? blocks[any].group : groups++, static_cast<uint8_t>(random())};
      made.bytes = static_cast<uint8_t*>(pool_alloc(joins ? blocks[any].bytes : nullptr, size));
      ASSERT_EQ(reinterpret_cast<uintptr_t>(made.bytes) % (size + 16 > 4096 ? 4096 : size > 16 ? 32 : 16), 0u);
      ASSERT_TRUE(all_bytes_are(made.bytes, size, 0));
      memset(made.bytes, made.mark, size);
      blocks.push_back(made);
    } else if (action < 75) {
      Block& block = blocks[any];
      block.bytes = static_cast<uint8_t*>(pool_realloc(nullptr, block.bytes, size));
      block.size = std::min(block.size, size);
      check(block);
      block.size = size;
      memset(block.bytes, block.mark, size);
    } else if (action < 95) {
      check(blocks[any]);
      mm_free(blocks[any].bytes);
      remove(any);
    } else {
      const int group = blocks[any].group;
      pool_destroy(blocks[any].bytes);
      for (size_t i = blocks.size(); i-- > 0;) {
        if (blocks[i].group == group) remove(i);
      }
    }
  }
  for (const Block& block : blocks) {
    check(block);
    mm_free(block.bytes);
  }
#ifndef __SANITIZE_ADDRESS__
  EXPECT_EQ(free_blocks(mem_manager), before);
#endif
}

TEST(PoolTest, ExhaustionUnwindsTheGuardedWorkAndElseEndsTheProcess) {
  constexpr uint64_t kLargest = (1u << 25) - 16;
  mm_free(pool_alloc(nullptr, kLargest));
  for (uint64_t size : {kLargest + 1, uint64_t{0xFFFFFFF1}, uint64_t{1} << 32, ~uint64_t{0}}) {
    bool unwound = false;
    struct Flag {
      bool& flag;
      ~Flag() { flag = true; }
    };
    EXPECT_FALSE(pool_guarded([&] {
      Flag flag{unwound};
      pool_alloc(nullptr, size);
    })) << size;
    EXPECT_TRUE(unwound);
  }
  EXPECT_EXIT(pool_alloc(nullptr, kLargest + 1), testing::ExitedWithCode(1),
              "out of memory with size = 33554433.*memory exhausted");
}

constexpr uint32_t kPicture = 3 << 20;
int pictures = 0;

// Its third one does not fit.
struct Picture {
  PoolPtr<uint8_t> pixels;

  Picture() : pixels(pool_array<uint8_t>(nullptr, kPicture)) {
    if (++pictures % 3 == 0) pool_alloc(nullptr, 1 << 30);
  }
  Picture(const Picture&) : Picture() {}
  Picture(Picture&&) = default;
};
struct Decoder {
  void* buffer = pool_alloc(this, kPicture);
  Picture pictures[3];
};

// Each try takes megabytes: the pool would not last for all of them.
TEST(PoolTest, WhatIsHalfBuiltWhenItRunsOutIsFreed) {
  Vector<Picture> vector;
  for (int i = 0; i < 2; ++i) vector.append({});
  const Vector<Picture>& source = vector;
  const std::pair<const char*, void (*)(const Vector<Picture>&)> kTries[] = {
      {"an object", [](const Vector<Picture>&) { pool_delete(pool_new<Decoder>(nullptr)); }},
      {"a copy",
       [](const Vector<Picture>& source) {
         pictures = 1;
         Vector<Picture> copy = source;
       }},
  };
  for (const auto& [what, build] : kTries) {
    for (int i = 0; i < 30; ++i) {
      pictures = 0;
      EXPECT_FALSE(pool_guarded([&, build = build] { build(source); }));
      ASSERT_EQ(pictures, 3) << what << i;
    }
  }
}

}  // namespace
