#pragma once

#include <stdint.h>

// Hardware modules: the libraries with which the handset's chips come. A program asks for a module by its id, opens a
// device of it by name, and reaches the device's own operations by casting the hw_device_t to that device's type.

#ifdef __cplusplus
extern "C" {
#endif

struct hw_device_t;
struct hw_module_t;

struct hw_module_methods_t {
  // Opens the device `name`; 0 or a negative error number.
  int (*open)(const struct hw_module_t* module, const char* name, struct hw_device_t** device);
};

struct hw_module_t {
  uint32_t tag;
  uint16_t module_version;
  uint16_t hal_version;
  const char* id;
  const char* name;
  const char* author;
  struct hw_module_methods_t* methods;
  void* dso;  // the module's library as dlopen gave it; whoever unloads the module closes it
  uint32_t reserved[32 - 7];
};

struct hw_device_t {
  uint32_t tag;
  uint32_t version;
  struct hw_module_t* module;
  uint32_t reserved[12];
  int (*close)(struct hw_device_t* device);
};

// 0 and the module, or a negative error number. This machine has none: a simulated handset brings its own.
int hw_get_module(const char* id, const struct hw_module_t** module);

#ifdef __cplusplus
}
#endif
