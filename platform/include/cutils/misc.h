#pragma once

#ifdef __cplusplus
extern "C" {
#endif

// The whole file with a zero behind it, which the caller frees; null with errno on failure. size may be null.
void* load_file(const char* path, unsigned* size);

#ifdef __cplusplus
}
#endif
