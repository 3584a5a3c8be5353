#pragma once

// Loading and unloading drivers, as the kernel does it: 0, or -1 with errno.

#ifdef __cplusplus
extern "C" {
#endif

int init_module(const void* image, unsigned long size, const char* parameters);
int delete_module(const char* name, unsigned int flags);

#ifdef __cplusplus
}
#endif
