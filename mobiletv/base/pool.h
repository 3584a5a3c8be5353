#pragma once

#include <stdint.h>

#include <memory>
#include <new>
#include <utility>

// The memory of the player: strings, buffers, decoder states, widgets and generated machine code lie in one arena of
// 64 MiB, readable, writable and executable, which is mapped when the library loads and never unmapped.
//
// Blocks form groups. A block that is allocated without a parent starts a group; one that is allocated with a parent
// joins the parent's group. pool_destroy on any member frees the whole group, mm_free frees one block alone.
//
// Any thread may call these functions, but a group may not change while another thread destroys it.
//
// They never return null. When no block is left, the request is logged; then PoolExhausted is thrown if the thread is
// inside pool_guarded, else the process ends.

static_assert(sizeof(void*) == 4, "Strings, tables and generated code of the player hold addresses in 32 bits.");

// The 16 bytes before each block.
struct MemCell {
  MemCell* next;  // the ring of the block's group, or of the free blocks of its class
  MemCell* prev;
  uint32_t class_word;  // log2 of the block's size, this header included; with kCellInUse while it is in use
  uint32_t requested;   // bytes
};
constexpr uint32_t kCellInUse = 0x20;

// `size` zeroed bytes, aligned to the block's power of two (at most to a page). Sizes are taken in 64 bits so that a
// product formed in 64 bits is refused here and never wraps.
void* pool_alloc(void* parent, uint64_t size);

// The block with room for `size` bytes and its old contents. A null block is allocated with the parent; otherwise the
// block keeps its group. Use the returned address only.
void* pool_realloc(void* parent, void* block, uint64_t size);

void pool_free(MemCell* cell);
void mm_free(void* block);       // null is ignored
void pool_destroy(void* block);  // the block and all others of its group

// True for the units of a string that lies in a pool block; false for a constant.
bool pool_owns(const void* units);

// Logs the text and ends the process with status 1, without exit handlers.
[[noreturn]] void exit_with_msg(const char* text);

struct PoolExhausted : std::bad_alloc {
  const char* what() const noexcept override { return "memory exhausted"; }
};

class PoolGuard {
 public:
  PoolGuard();
  ~PoolGuard();
  PoolGuard(const PoolGuard&) = delete;
  PoolGuard& operator=(const PoolGuard&) = delete;

 private:
  bool outer_;
};

// Runs the work. False when the pool ran out on this thread before its end; everything in between is unwound.
template <typename Work>
bool pool_guarded(Work work) {
  PoolGuard guard;
  try {
    work();
    return true;
  } catch (const PoolExhausted&) {
    return false;
  }
}

// A block of plain bytes with one owner.
struct PoolFree {
  void operator()(void* block) const { mm_free(block); }
};
template <typename T>
using PoolPtr = std::unique_ptr<T, PoolFree>;

// `count` zeroed records.
template <typename T>
T* pool_array(void* parent, uint32_t count) {
  return static_cast<T*>(pool_alloc(parent, uint64_t{count} * sizeof(T)));
}

// An object built in a zeroed block.
template <typename T, typename... Arguments>
T* pool_new(void* parent, Arguments&&... arguments) {
  PoolPtr<void> block(pool_alloc(parent, sizeof(T)));
  T* object = new (block.get()) T(std::forward<Arguments>(arguments)...);
  block.release();
  return object;
}

// Ends an object that was built without a parent, and frees its group.
template <typename T>
void pool_delete(T* object) {
  if (!object) return;
  object->~T();
  pool_destroy(object);
}
