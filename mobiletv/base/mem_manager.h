#pragma once

#include <mutex>

#include "mobiletv/base/pool.h"

// The buddy allocator behind pool.h. A block of class c is 2^c bytes long, header included, and lies at a multiple of
// 2^c from an origin 16 bytes before the arena, so that what follows the header is aligned. Every operation on rings of
// blocks goes through the mutex.
//
// In a build with the address sanitizer only the bytes that were asked for may be touched, as if each block were a heap
// block of its own, and freed blocks rest for a while (quarantine) before they are used again.
class MemManager {
 public:
  static constexpr int kSmallestClass = 4, kLargestClass = 25;
  static constexpr uint32_t kArenaSize = 1u << 26;

  MemManager();  // ends the process when the arena cannot be mapped

  // A block in the group of the parent, if one is given. Its bytes are as the last user left them. Null when there is
  // none.
  MemCell* take(int size_class, MemCell* parent);
  void give_back(MemCell* cell);

  static uint32_t size_of(const MemCell* cell) { return 1u << (cell->class_word & 31); }  // header included

  // Notes how many bytes the block now serves, no more than it has.
  void resize(MemCell* cell, uint32_t requested);

  bool owns(const void* address) const;

  // The free list of a class, a ring, and the offset of a block from the origin.
  const MemCell* free_blocks(int size_class) const { return &free_blocks_[size_class]; }
  uint32_t offset(const MemCell* cell) const { return reinterpret_cast<const uint8_t*>(cell) - origin_; }

 private:
  MemCell* cell_at(uint32_t offset) const { return reinterpret_cast<MemCell*>(origin_ + offset); }
  int find_class(int smallest) const;
  void add_free(MemCell* cell, int size_class);
  void merge(MemCell* cell);
  void end_rest(uint32_t bytes_left);

  std::mutex mutex_;
  uint8_t* origin_ = nullptr;
  MemCell free_blocks_[kLargestClass + 1];
  MemCell resting_;  // freed blocks, the oldest first
  uint32_t resting_bytes_ = 0;
};

// Never destroyed: other threads may still run while the process exits.
extern MemManager mem_manager;
