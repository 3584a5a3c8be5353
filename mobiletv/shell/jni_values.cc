#include "mobiletv/shell/jni_values.h"

#include <algorithm>

// UTF-16 on both sides: Java's modified UTF-8 stores characters above U+FFFF as two.
String str_from_java(JNIEnv* env, jstring text) {
  String result;
  if (!text) return result;
  const jsize length = env->GetStringLength(text);
  env->GetStringRegion(text, 0, length, reinterpret_cast<jchar*>(result.reserve(length)));
  return result;
}

void jarray_from_str(JNIEnv* env, jshortArray array, Stringr text) {
  const jsize room = array ? env->GetArrayLength(array) : 0;
  if (room == 0) return;
  const jsize count = std::min(room - 1, jsize{text.length()});
  env->SetShortArrayRegion(array, 0, count, reinterpret_cast<const jshort*>(text.units()));
  const jshort end = 0;
  env->SetShortArrayRegion(array, count, 1, &end);
}
