#pragma once

#include <stddef.h>

#include <type_traits>

#include "mobiletv/base/pool.h"

// The root of the player's polymorphic classes. `new` takes a zeroed pool block without a parent, `delete` frees it
// with its whole group. ObjectPtr owns such objects.
class Object {
 public:
  virtual ~Object() = default;

  static void* operator new(size_t size) { return pool_alloc(nullptr, size); }
  static void operator delete(void* object) { pool_destroy(object); }
};

// The root of what is only ever closed.
class Object2 {
 public:
  virtual void close() {}

 protected:
  ~Object2() = default;
};

// One row of a factory table: a class that may serve as a Base, which need not be an Object. Rows are made by `row`:
//
//   constexpr ObjBuilder<SoundPort, int, int> kPorts[] = {row<JavaPort, &JavaPort::init>("JavaPort"),
//                                                         row<SilentPort, &SilentPort::init>("SilentPort")};
//   ObjectPtr<SoundPort> port = object_new(kPorts, 2, channels, sample_rate);
template <typename Base, typename... Arguments>
struct ObjBuilder {
  ObjectPtr<Base> (*build)(Arguments... arguments);  // null when the object cannot serve
  const char* name;
};

template <typename T, auto kInit>
struct ObjRow {
  template <typename Base, typename... Arguments>
  constexpr operator ObjBuilder<Base, Arguments...>() const {
    return {build<Base, Arguments...>, name};
  }

  const char* name;

 private:
  template <typename Base, typename... Arguments>
  static ObjectPtr<Base> build(Arguments... arguments) {
    ObjectPtr<T> object(pool_new<T>(nullptr));
    if ((object.get()->*kInit)(arguments...) != 0) return nullptr;
    return object;
  }
};

// The row of class T. Its object is built by the default constructor in a zeroed block; then its member function kInit
// gets the factory's arguments and returns 0 when the object can serve. Whether it fails or throws, the destructor runs
// and nothing stays allocated.
template <typename T, auto kInit>
constexpr ObjRow<T, kInit> row(const char* name) {
  return {name};
}

// Logs "build NAME ok" or "build NAME failed": whoever tries the rows of a table in order logs so.
void log_build(const char* name, bool built);

// The first object of the table that can serve, or null.
template <typename Base, typename... Arguments>
ObjectPtr<Base> object_new(const ObjBuilder<Base, Arguments...>* rows, int count,
                           std::type_identity_t<Arguments>... arguments) {
  for (const ObjBuilder<Base, Arguments...>* row = rows; row < rows + count; ++row) {
    ObjectPtr<Base> object = row->build(arguments...);
    log_build(row->name, static_cast<bool>(object));
    if (object) return object;
  }
  return nullptr;
}
