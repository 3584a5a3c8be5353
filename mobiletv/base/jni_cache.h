#pragma once

#include <jni.h>

// The way from the player into Java. All of this belongs to the thread that holds the player's interface lock.

extern JNIEnv* android_env;  // of that thread
extern jclass android_cls;   // a global reference to the activity's class, on which static callbacks are looked up

enum JniKind { JNI_METHOD, JNI_STATIC_METHOD, JNI_FIELD, JNI_STATIC_FIELD };

struct JniCacheEntry {
  jclass type;  // a global reference
  const char* name;
  const char* signature;
  JniKind kind;
  union {
    jmethodID method;
    jfieldID field;
  };
};

// The id of a method or field of the object's class, or for the static kinds of the class itself. Java is asked once
// for each class; entries stay. Names are literals. A missing id ends the process.
const JniCacheEntry* jni_find_cache(jobject reference, const char* name, const char* signature, JniKind kind);

// True when the last call into Java threw. Nothing of the player expects an exception, and no further call is allowed
// while one is pending: it is described in the system's log and dropped.
bool jni_failed();

// What a call into Java has just returned, to be kept: a global reference in place of the local one, which would stay
// for ever since the player's loop never returns to Java. Null when the call threw or returned null.
jobject jni_keep(jobject returned);

// Calls a method that returns an int; -1 when it throws.
template <typename... Arguments>
int jni_call_int(jobject object, const char* method, const char* signature, Arguments... arguments) {
  const jmethodID id = jni_find_cache(object, method, signature, JNI_METHOD)->method;
  const int result = android_env->CallIntMethod(object, id, arguments...);
  return jni_failed() ? -1 : result;
}
