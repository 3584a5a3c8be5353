#include "mobiletv/base/pool.h"

#include <android/log.h>
#include <string.h>
#include <unistd.h>

#include "mobiletv/base/mem_manager.h"

#ifdef POOL_POISONED
#include <sanitizer/asan_interface.h>
#endif

namespace {

constexpr char kTag[] = "MERODAX_API";

thread_local bool guarded = false;
thread_local uint8_t* thrown_at;  // where the stack ended when the latest PoolExhausted was thrown

MemCell* cell_of(void* block) { return static_cast<MemCell*>(block) - 1; }

uint32_t capacity(const MemCell* cell) { return MemManager::size_of(cell) - sizeof(MemCell); }

[[noreturn]] void exhausted(uint64_t size) {
  __android_log_print(ANDROID_LOG_DEBUG, kTag, "out of memory with size = %lld\n",
                      static_cast<long long>(size + sizeof(MemCell)));
  thrown_at = static_cast<uint8_t*>(__builtin_frame_address(0));
  if (guarded) throw PoolExhausted();
  exit_with_msg("memory exhausted");
}

MemCell* take_cell(void* parent, uint64_t size) {
  constexpr uint32_t kLargest = (1u << MemManager::kLargestClass) - sizeof(MemCell);
  if (size > kLargest) exhausted(size);
  const int size_class = 32 - __builtin_clz(static_cast<uint32_t>(size) + sizeof(MemCell) - 1);
  MemCell* cell = mem_manager.take(size_class, parent ? cell_of(parent) : nullptr);
  if (!cell) exhausted(size);
  return cell;
}

}  // namespace

void* pool_alloc(void* parent, uint64_t size) {
  MemCell* cell = take_cell(parent, size);
  memset(cell + 1, 0, capacity(cell));
  mem_manager.resize(cell, size);
  return cell + 1;
}

void* pool_alloc_unset(void* parent, uint64_t size) {
  MemCell* cell = take_cell(parent, size);
  mem_manager.resize(cell, size);
  return cell + 1;
}

void* pool_realloc(void* parent, void* block, uint64_t size) {
  if (!block) return pool_alloc(parent, size);
  MemCell* cell = cell_of(block);
  if (size <= capacity(cell)) {
    mem_manager.resize(cell, size);
    return block;
  }
  void* larger = pool_alloc(block, size);
  mem_manager.resize(cell, capacity(cell));
  memcpy(larger, block, capacity(cell));
  pool_free(cell);
  return larger;
}

void pool_free(MemCell* cell) { mem_manager.give_back(cell); }

void mm_free(void* block) {
  if (block) pool_free(cell_of(block));
}

void pool_destroy(void* block) {
  MemCell* cell = cell_of(block);
  while (cell->next != cell) pool_free(cell->next);
  pool_free(cell);
}

bool pool_owns(const void* units) { return mem_manager.owns(units); }

void exit_with_msg(const char* text) {
  __android_log_print(ANDROID_LOG_DEBUG, kTag, "%s\n", text);
  _exit(1);
}

PoolGuard::PoolGuard() : outer_(guarded) { guarded = true; }

PoolGuard::~PoolGuard() { guarded = outer_; }

void PoolGuard::caught() {
#ifdef POOL_POISONED
  // On ARM the sanitizer goes on forbidding the variables of the frames that an exception has ended.
  __asan_unpoison_memory_region(thrown_at, static_cast<uint8_t*>(__builtin_frame_address(0)) - thrown_at);
#endif
}
