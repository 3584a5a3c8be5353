#pragma once

#include <jni.h>

#include "editing/mobile/edit_processor.h"

// The natives of the Java class NativeRenderer, which declares and describes them (platform/java/com/zenvolt). Java
// finds them by their names. They log why they fail, and then return null, false or nothing.
#define NATIVE(type, name) \
  extern "C" JNIEXPORT type JNICALL Java_com_zenvolt_android_apps_vistrelle_nativebridge_NativeRenderer_##name

namespace lumora_editing_mobile {

// The editing session of a NativeRenderer. Null when it has none, with a line in the log that names the native.
std::shared_ptr<EditProcessor> GetEditProcessor(JNIEnv* env, jobject renderer, const char* native);

}  // namespace lumora_editing_mobile
