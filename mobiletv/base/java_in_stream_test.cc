#include "mobiletv/base/java_in_stream.h"

#include <gtest/gtest.h>
#include <string.h>

#include <algorithm>
#include <string>

#include "mobiletv/base/jni_cache.h"

namespace {

// A Java machine with one InputStreamWrapper over `text`, which counts how often it is asked for an id.
struct Java {
  std::string text;
  size_t position = 0;
  int length = 0, lookups = 0;
  bool throws = false, pending = false, released = false;
} java;

enum Id { READ_BYTES = 1, READED_LEN, SEEK, OTHER };

void* find_id(const char* name) {
  ++java.lookups;
  const char* const kNames[] = {"read_bytes", "readed_len", "seek"};
  const int id = std::find_if(kNames, kNames + 3, [=](auto known) { return strcmp(known, name) == 0; }) - kNames;
  return reinterpret_cast<void*>(id + 1);
}

const JNINativeInterface_ kFunctions = [] {
  JNINativeInterface_ functions = {};
  functions.GetObjectClass = [](JNIEnv*, jobject object) { return static_cast<jclass>(object); };
  functions.NewGlobalRef = [](JNIEnv*, jobject object) { return object; };
  functions.IsSameObject = [](JNIEnv*, jobject a, jobject b) -> jboolean { return a == b; };
  functions.DeleteLocalRef = [](JNIEnv*, jobject) {};
  functions.DeleteGlobalRef = [](JNIEnv*, jobject) { java.released = true; };
  functions.GetMethodID = [](JNIEnv*, jclass, const char* name, const char*) {
    return static_cast<jmethodID>(find_id(name));
  };
  functions.GetFieldID = [](JNIEnv*, jclass, const char* name, const char*) {
    return static_cast<jfieldID>(find_id(name));
  };
  functions.ExceptionCheck = [](JNIEnv*) -> jboolean { return java.pending; };
  functions.ExceptionDescribe = [](JNIEnv*) {};
  functions.ExceptionClear = [](JNIEnv*) { java.pending = false; };
  functions.CallObjectMethodV = [](JNIEnv*, jobject, jmethodID id, va_list arguments) -> jobject {
    EXPECT_EQ(reinterpret_cast<uintptr_t>(id), uintptr_t{READ_BYTES});
    java.length = std::min<int>(va_arg(arguments, jint), java.text.size() - java.position);
    java.pending = java.throws;
    return reinterpret_cast<jobject>(16);
  };
  functions.CallLongMethodV = [](JNIEnv*, jobject, jmethodID, va_list arguments) -> jlong {
    const uint32_t low = va_arg(arguments, jint), high = va_arg(arguments, jint);
    java.position = std::min<uint64_t>(uint64_t{high} << 32 | low, java.text.size());
    return java.position;
  };
  functions.GetIntField = [](JNIEnv*, jobject, jfieldID) { return jint{java.length}; };
  functions.GetArrayLength = [](JNIEnv*, jarray) { return jint{32768}; };
  functions.GetByteArrayRegion = [](JNIEnv*, jbyteArray, jsize, jsize length, jbyte* bytes) {
    memcpy(bytes, java.text.data() + java.position, length);
    java.position += length;
  };
  return functions;
}();

class JavaInStreamTest : public testing::Test {
 protected:
  JavaInStreamTest() {
    java = {};
    env_.functions = &kFunctions;
    android_env = &env_;
  }
  ~JavaInStreamTest() override { android_env = nullptr; }

  JNIEnv env_;
};

TEST_F(JavaInStreamTest, ReadsAndSeeks) {
  for (int i = 0; i < 20000; ++i) java.text += std::to_string(i);
  {
    JavaInStream stream(reinterpret_cast<jobject>(24));
    std::string read(java.text.size() + 1, ' ');
    read.resize(stream.get_bytes(read.data(), read.size()));
    EXPECT_TRUE(read == java.text);
    EXPECT_TRUE(stream.ended());
    stream.seek(10);
    EXPECT_EQ(stream.get_byte(), '1');
    java.throws = true;
    stream.seek(40000);
    EXPECT_EQ(stream.get_byte(), 0);
    EXPECT_FALSE(java.pending);
  }
  EXPECT_TRUE(java.released);
}

TEST_F(JavaInStreamTest, IdsAreLookedUpOnceForEachClass) {
  // The object is its class here.
  const auto find = [](uintptr_t object) {
    jni_find_cache(reinterpret_cast<jobject>(object), "close", "()I", JNI_METHOD);
    return java.lookups;
  };
  EXPECT_EQ(find(32), 1);
  EXPECT_EQ(find(40), 2);
  EXPECT_EQ(find(32), 2);
  EXPECT_EQ(find(40), 2);
}

}  // namespace
