#include <errno.h>
#include <hardware/hardware.h>

int hw_get_module(const char*, const hw_module_t** module) {
  *module = nullptr;
  return -ENOENT;
}
