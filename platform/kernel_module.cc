#include "platform/kernel_module.h"

#include <sys/syscall.h>
#include <unistd.h>

int init_module(const void* image, unsigned long size, const char* parameters) {
  return static_cast<int>(syscall(SYS_init_module, image, size, parameters));
}

int delete_module(const char* name, unsigned int flags) {
  return static_cast<int>(syscall(SYS_delete_module, name, flags));
}
