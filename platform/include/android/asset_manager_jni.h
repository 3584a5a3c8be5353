#pragma once

#include <android/asset_manager.h>
#include <jni.h>

#ifdef __cplusplus
extern "C" {
#endif

// The native side of an android.content.res.AssetManager, valid as long as the Java object lives.
AAssetManager* AAssetManager_fromJava(JNIEnv* env, jobject asset_manager);

#ifdef __cplusplus
}
#endif
