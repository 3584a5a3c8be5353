#pragma once

#include <vector>

#include "mobiletv/base/pool.h"

template <typename T>
struct PoolAllocator {
  using value_type = T;

  PoolAllocator() = default;
  template <typename U>
  PoolAllocator(const PoolAllocator<U>&) {}

  T* allocate(size_t count) { return static_cast<T*>(pool_alloc(nullptr, uint64_t{count} * sizeof(T))); }
  void deallocate(T* block, size_t) { mm_free(block); }
  bool operator==(const PoolAllocator&) const = default;
};

// A std::vector in the player's arena, for the working data of the code generator.
template <typename T>
using PoolVector = std::vector<T, PoolAllocator<T>>;
