#pragma once

#include <sys/types.h>

// Files that ship inside a Java application.

#ifdef __cplusplus
extern "C" {
#endif

typedef struct AAssetManager AAssetManager;
typedef struct AAsset AAsset;

enum {
  AASSET_MODE_UNKNOWN = 0,
  AASSET_MODE_RANDOM = 1,
  AASSET_MODE_STREAMING = 2,
  AASSET_MODE_BUFFER = 3,
};

// Null when the application has no such asset.
AAsset* AAssetManager_open(AAssetManager* manager, const char* name, int mode);
// The whole asset, valid until it is closed; null when it is damaged (as a folder of that name is here).
const void* AAsset_getBuffer(AAsset* asset);
off_t AAsset_getLength(AAsset* asset);
void AAsset_close(AAsset* asset);

#ifdef __cplusplus
}
#endif
