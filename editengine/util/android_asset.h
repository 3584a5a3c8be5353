#pragma once

#include <jni.h>

#include <string>

namespace lumora_editing_mobile_jni_util {

// The whole contents of an asset, read through an android.content.res.AssetManager. An empty string, with a line in the
// log, when that is null or the asset is missing, empty or unreadable.
std::string GetAsset(JNIEnv* env, jobject asset_manager, const std::string& name);

}  // namespace lumora_editing_mobile_jni_util
