/*
 * Opens an asset through the Java asset manager, copies its bytes into a string and closes it
 * again.
 */
#include "util/android_asset.h"

#include <android/asset_manager_jni.h>

#include "base/log_message.h"

namespace lumora_editing_mobile_jni_util {

std::string GetAsset(JNIEnv* env, jobject asset_manager, const std::string& name) {
  AAssetManager* const manager = asset_manager ? AAssetManager_fromJava(env, asset_manager) : nullptr;
  AAsset* const asset = manager ? AAssetManager_open(manager, name.c_str(), AASSET_MODE_BUFFER) : nullptr;
  // A null manager ends here too, since nothing was opened.
  if (!asset) {
    LOG(ERROR) << "GetAsset: AAssetManager_open failed.";
    return {};
  }
  std::string contents;
  if (const auto* bytes = static_cast<const char*>(AAsset_getBuffer(asset))) {
    // Copied before AAsset_close, which ends the life of the buffer. The explicit length keeps
    // zero bytes in the contents.
    contents.assign(bytes, AAsset_getLength(asset));
  }
  AAsset_close(asset);
  if (contents.empty()) LOG(ERROR) << "GetAsset: AAsset_getBuffer failed.";
  return contents;
}

}  // namespace lumora_editing_mobile_jni_util
