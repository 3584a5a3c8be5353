#pragma once

#include <stddef.h>

#include <type_traits>

#include "mobiletv/base/pool.h"

// The root of the player's polymorphic classes. `new` takes a zeroed pool block without a parent, `delete` frees it
// with its whole group, so that unique_ptr owns such objects.
class Object {
 public:
  virtual ~Object() = default;

  static void* operator new(size_t size) { return pool_alloc(nullptr, size); }
  static void* operator new(size_t, void* block) { return block; }
  static void operator delete(void* object) { pool_destroy(object); }
};

// The root of what is only ever closed.
class Object2 {
 public:
  virtual void close() {}

 protected:
  ~Object2() = default;
};

// One row of a factory table: a class that may serve. `build` gets a zeroed block of `size` bytes, constructs its
// object there before anything else, and returns 0 when the object can serve.
template <typename... Arguments>
struct ObjBuilder {
  int size;
  int (*build)(void* block, Arguments... arguments);
  const char* name;
};

// Logs "build NAME ok" or "build NAME failed": whoever tries the rows of a table in order logs so.
void log_build(const char* name, bool built);

// The first object of the table that can be built, or null. Failed ones leave nothing behind.
template <typename... Arguments>
Object* object_new(const ObjBuilder<Arguments...>* rows, int count, std::type_identity_t<Arguments>... arguments) {
  for (const ObjBuilder<Arguments...>* row = rows; row < rows + count; ++row) {
    void* block = pool_alloc(nullptr, row->size);
    int result;
    try {
      result = row->build(block, arguments...);
    } catch (...) {
      pool_destroy(block);  // there may be no object in it yet
      throw;
    }
    log_build(row->name, result == 0);
    if (result == 0) return static_cast<Object*>(block);
    delete static_cast<Object*>(block);
  }
  return nullptr;
}
