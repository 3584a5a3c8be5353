#include "mobiletv/base/java_in_stream.h"

#include <algorithm>

#include "mobiletv/base/jni_cache.h"

JavaInStream::~JavaInStream() { android_env->DeleteGlobalRef(wrapper_); }

int JavaInStream::read_packet() {
  const jmethodID read_bytes = jni_find_cache(wrapper_, "read_bytes", "(I)[B", JNI_METHOD)->method;
  auto* bytes = static_cast<jbyteArray>(android_env->CallObjectMethod(wrapper_, read_bytes, jint{sizeof buffer_}));
  if (jni_failed() || !bytes) return 0;
  const jfieldID readed_len = jni_find_cache(wrapper_, "readed_len", "I", JNI_FIELD)->field;
  const jint most = std::min<jint>(android_env->GetArrayLength(bytes), sizeof buffer_);
  const jint count = std::min(android_env->GetIntField(wrapper_, readed_len), most);
  if (count > 0) android_env->GetByteArrayRegion(bytes, 0, count, reinterpret_cast<jbyte*>(buffer_));
  android_env->DeleteLocalRef(bytes);
  start_ = buffer_;
  return count;
}

int64_t JavaInStream::read_seek(int64_t position) {
  const jmethodID seek = jni_find_cache(wrapper_, "seek", "(II)J", JNI_METHOD)->method;
  const jlong reached =
      android_env->CallLongMethod(wrapper_, seek, static_cast<jint>(position), static_cast<jint>(position >> 32));
  return jni_failed() ? -1 : reached;
}
