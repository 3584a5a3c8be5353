#pragma once

#include <string.h>

#include <new>
#include <utility>

#include "mobiletv/base/pool.h"

// A growable array in a pool block of its own. Elements are moved by copying their bytes (trivial relocation), so they
// must not hold addresses of themselves (strings, vectors and plain records do not). Adding one may move all: keep
// indices, not addresses.
template <typename T>
class Vector {
 public:
  Vector() = default;
  Vector(const Vector& other) : Vector() {  // so that the destructor runs when the pool runs out half way
    for (const T& element : other) append(element);
  }
  Vector(Vector&& other) noexcept
      : elements_(std::exchange(other.elements_, nullptr)), count_(std::exchange(other.count_, 0)) {}
  Vector& operator=(Vector other) noexcept {
    std::swap(elements_, other.elements_);
    std::swap(count_, other.count_);
    return *this;
  }
  ~Vector() { clear(); }

  int count() const { return count_; }
  T* begin() { return elements_; }
  T* end() { return elements_ + count_; }
  const T* begin() const { return elements_; }
  const T* end() const { return elements_ + count_; }
  T& operator[](int index) { return elements_[index]; }
  const T& operator[](int index) const { return elements_[index]; }

  // The new element, which comes to stand at `index`.
  T* insert(int index, T element) {
    elements_ = static_cast<T*>(pool_realloc(nullptr, elements_, (uint64_t{0} + count_ + 1) * sizeof(T)));
    T* place = elements_ + index;
    memmove(static_cast<void*>(place + 1), place, (count_ - index) * sizeof(T));
    ++count_;
    return new (place) T(std::move(element));
  }
  T* append(T element) { return insert(count_, std::move(element)); }

  // Makes room for this many elements, so that adding them moves none. A large array needs twice the memory to move.
  void reserve(int count) {
    if (count > count_) elements_ = static_cast<T*>(pool_realloc(nullptr, elements_, uint64_t{sizeof(T)} * count));
  }

  void remove(int index) {
    T* place = elements_ + index;
    place->~T();
    --count_;
    memmove(static_cast<void*>(place), place + 1, (count_ - index) * sizeof(T));
  }

  void clear() {
    T* elements = std::exchange(elements_, nullptr);
    const int count = std::exchange(count_, 0);
    for (int i = 0; i < count; ++i) elements[i].~T();
    mm_free(elements);
  }

 private:
  T* elements_ = nullptr;
  int count_ = 0;
};
