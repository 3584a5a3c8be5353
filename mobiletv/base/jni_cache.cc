#include "mobiletv/base/jni_cache.h"

#include <stdio.h>

#include <algorithm>
#include <iterator>

#include "mobiletv/base/pool.h"

JNIEnv* android_env = nullptr;
jclass android_cls = nullptr;

namespace {

JniCacheEntry cache[16] = {};  // the latest one first

}  // namespace

const JniCacheEntry* jni_find_cache(jobject reference, const char* name, const char* signature, JniKind kind) {
  const auto matches = [&](const JniCacheEntry& cached) {
    return cached.reference == reference && cached.name == name && cached.signature == signature;
  };
  JniCacheEntry* entry = std::find_if(std::begin(cache), std::end(cache) - 1, matches);
  if (!matches(*entry)) {
    *entry = {reference, name, signature, {}};
    const bool is_static = kind == JNI_STATIC_METHOD || kind == JNI_STATIC_FIELD;
    const jclass type = is_static ? static_cast<jclass>(reference) : android_env->GetObjectClass(reference);
    switch (kind) {
      case JNI_METHOD:
        entry->method = android_env->GetMethodID(type, name, signature);
        break;
      case JNI_STATIC_METHOD:
        entry->method = android_env->GetStaticMethodID(type, name, signature);
        break;
      case JNI_FIELD:
        entry->field = android_env->GetFieldID(type, name, signature);
        break;
      case JNI_STATIC_FIELD:
        entry->field = android_env->GetStaticFieldID(type, name, signature);
        break;
    }
    if (!entry->method) {
      char text[256];
      snprintf(text, sizeof text, "get id for %s:%s failed", name, signature);
      exit_with_msg(text);
    }
    if (!is_static) android_env->DeleteLocalRef(type);
  }
  std::rotate(std::begin(cache), entry, entry + 1);
  return cache;
}

void jni_delete_reference(jobject reference) {
  std::stable_partition(std::begin(cache), std::end(cache),
                        [=](const JniCacheEntry& entry) { return entry.reference != reference; });
  for (JniCacheEntry& entry : cache) {
    if (entry.reference == reference) entry = {};
  }
  android_env->DeleteGlobalRef(reference);
}

bool jni_failed() {
  if (!android_env->ExceptionCheck()) return false;
  android_env->ExceptionClear();
  return true;
}
