#pragma once

#include <stdint.h>

#include <utility>

#include "mobiletv/base/strings.h"

// Compares the fields that lie `offset` bytes into two elements: below 0, 0 or above 0 as the first is less, equal or
// greater.
using Compare = int (*)(const void* a, const void* b, int offset);

// Comparisons of fields of type T: int, int64_t or String.
template <typename T>
struct Callbacks {
  static int compare0(const void* a, const void* b, int offset);
  static int compare_nocase0(const void* a, const void* b, int offset);      // a to z count as A to Z
  static int find_cmp0(const void* element, const void* units, int offset);  // strings only: the key is the bare units
};

// One sift-down step: the element at `index` sinks below its greater children. Two such loops sort, see heap_sort.
template <typename T>
void algo_heap_adjust(T* array, int index, int count, Compare compare, int offset) {
  for (int child; (child = 2 * index + 1) < count; index = child) {
    if (child + 1 < count && compare(&array[child], &array[child + 1], offset) < 0) ++child;
    if (compare(&array[index], &array[child], offset) >= 0) return;
    std::swap(array[index], array[child]);
  }
}

// Ascending; equal elements may change their order.
template <typename T>
void heap_sort(T* array, int count, Compare compare, int offset) {
  for (int i = count / 2; i >= 0; --i) algo_heap_adjust(array, i, count, compare, offset);
  for (int last = count - 1; last > 0; --last) {
    std::swap(array[0], array[last]);
    algo_heap_adjust(array, 0, last, compare, offset);
  }
}

inline void buff_swap(int& a, int& b) { std::swap(a, b); }
