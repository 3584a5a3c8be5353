#include "mobiletv/base/jni_cache.h"

#include <stdio.h>
#include <string.h>

#include <algorithm>
#include <deque>

#include "mobiletv/base/pool.h"

JNIEnv* android_env = nullptr;
jclass android_cls = nullptr;

namespace {

// Never destroyed: the process may end while the player runs.
std::deque<JniCacheEntry>& cache = *new std::deque<JniCacheEntry>;

JniCacheEntry look_up(jclass type, const char* name, const char* signature, JniKind kind) {
  JniCacheEntry entry = {static_cast<jclass>(android_env->NewGlobalRef(type)), name, signature, kind, {}};
  switch (kind) {
    case JNI_METHOD:
      entry.method = android_env->GetMethodID(type, name, signature);
      break;
    case JNI_STATIC_METHOD:
      entry.method = android_env->GetStaticMethodID(type, name, signature);
      break;
    case JNI_FIELD:
      entry.field = android_env->GetFieldID(type, name, signature);
      break;
    case JNI_STATIC_FIELD:
      entry.field = android_env->GetStaticFieldID(type, name, signature);
      break;
  }
  if (!entry.method) {
    char text[256];
    snprintf(text, sizeof text, "get id for %s:%s failed", name, signature);
    exit_with_msg(text);
  }
  return entry;
}

}  // namespace

const JniCacheEntry* jni_find_cache(jobject reference, const char* name, const char* signature, JniKind kind) {
  const bool is_static = kind == JNI_STATIC_METHOD || kind == JNI_STATIC_FIELD;
  const jclass type = is_static ? static_cast<jclass>(reference) : android_env->GetObjectClass(reference);
  auto entry = std::find_if(cache.begin(), cache.end(), [&](const JniCacheEntry& known) {
    return known.kind == kind && strcmp(known.name, name) == 0 && strcmp(known.signature, signature) == 0 &&
           android_env->IsSameObject(known.type, type);
  });
  if (entry == cache.end()) entry = cache.insert(entry, look_up(type, name, signature, kind));
  if (!is_static) android_env->DeleteLocalRef(type);
  return &*entry;
}

bool jni_failed() {
  if (!android_env->ExceptionCheck()) return false;
  // What fails may be called a thousand times a second.
  static int described = 0;
  if (described < 20) {
    ++described;
    android_env->ExceptionDescribe();
  }
  android_env->ExceptionClear();
  return true;
}

jobject jni_keep(jobject returned) {
  if (jni_failed() || !returned) return nullptr;
  const jobject kept = android_env->NewGlobalRef(returned);
  android_env->DeleteLocalRef(returned);
  return kept;
}
