#include "mobiletv/base/callbacks.h"

#include "mobiletv/base/char_flags.h"

namespace {

template <typename T>
const T& field(const void* element, int offset) {
  return *reinterpret_cast<const T*>(static_cast<const uint8_t*>(element) + offset);
}

template <typename T>
int compare_numbers(const void* a, const void* b, int offset) {
  const T x = field<T>(a, offset), y = field<T>(b, offset);
  return x < y ? -1 : x > y;
}

int compare_units(const char16_t* a, const char16_t* b) {
  for (; *a == *b && *a; ++a, ++b) {
  }
  return *a - *b;
}

}  // namespace

template <>
int Callbacks<int>::compare0(const void* a, const void* b, int offset) {
  return compare_numbers<int>(a, b, offset);
}

template <>
int Callbacks<int>::compare_nocase0(const void* a, const void* b, int offset) {
  return compare_numbers<int>(a, b, offset);
}

template <>
int Callbacks<int64_t>::compare0(const void* a, const void* b, int offset) {
  return compare_numbers<int64_t>(a, b, offset);
}

template <>
int Callbacks<String>::compare0(const void* a, const void* b, int offset) {
  return compare_units(field<String>(a, offset).units(), field<String>(b, offset).units());
}

template <>
int Callbacks<String>::compare_nocase0(const void* a, const void* b, int offset) {
  const char16_t *x = field<String>(a, offset).units(), *y = field<String>(b, offset).units();
  for (; fold_case(*x) == fold_case(*y) && *x; ++x, ++y) {
  }
  return fold_case(*x) - fold_case(*y);
}

template <>
int Callbacks<String>::find_cmp0(const void* element, const void* units, int offset) {
  return compare_units(field<String>(element, offset).units(), static_cast<const char16_t*>(units));
}
