#pragma once

#include <jni.h>

// The way from the player into Java. All of this belongs to the thread that holds the player's interface lock.

extern JNIEnv* android_env;  // of that thread
extern jclass android_cls;   // a global reference to the activity's class, on which static callbacks are looked up

enum JniKind { JNI_METHOD, JNI_STATIC_METHOD, JNI_FIELD, JNI_STATIC_FIELD };

struct JniCacheEntry {
  jobject reference;
  const char* name;
  const char* signature;
  union {
    jmethodID method;
    jfieldID field;
  };
};

// The id of a method or field of the object, or for the static kinds of the class. Names are literals: entries are
// found by the addresses. The 16 latest ones are kept; the entry is valid until the next call. A missing id ends the
// process.
const JniCacheEntry* jni_find_cache(jobject reference, const char* name, const char* signature, JniKind kind);

// Deletes a global reference that ids were looked up on. Java may use its value again for an object of another class.
void jni_delete_reference(jobject reference);

// True when the last call into Java threw. Nothing of the player expects an exception, and no further call is allowed
// while one is pending: it is dropped.
bool jni_failed();
